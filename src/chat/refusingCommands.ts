/** The commands of a chat that can only be read: each shows the reason and does nothing else. */
import { t } from '#/i18n/t';
import { Alert } from '#/ui/overlays/dialogs';
import type { ChatCommands } from './types';

export const alertRefused = (reason: string) => Alert.alert(t('mob.rowMenu.failedTitle'), reason);

export function refusingCommands(reason: string): ChatCommands {
  const refuse = () => alertRefused(reason);
  function refuseContent() {
    refuse();
    return false;
  }
  return {
    onSend: refuseContent,
    onSendText: async () => refuseContent(),
    onVoice: refuseContent,
    onAttach: refuse,
    // The user's typing is no request that needs an answer.
    onTyping() {},
    onStopTyping() {},

    onReact: refuse,
    onEdit(_messageId, _text, onFailed) {
      refuse();
      queueMicrotask(onFailed);
    },
    onDeleteHere: refuse,
    onDeleteForEveryone: refuse,
    onPin: refuse,
    onDiscard: refuse,
    onRetry: refuse,
    onCancelUpload: refuse,
    async onForward() {
      refuse();
      throw new Error('refused');
    },
    onStar: refuse,
    onMakeTask: refuse,
    onReport: refuse,

    onCall: refuse,
    onProfile: refuse,
    onSpaces: refuse,
    onLeave: refuse,
    onForget: refuse,

    // Nothing more can be loaded. The list asks for it without the user.
    onLoadOlder: async () => false,
    onLoadUntil: async () => true,
    onGetHistory: refuse,
  };
}
