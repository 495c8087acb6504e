/** What happens when the user presses, swipes or holds something in a message row. */
import { Keyboard } from 'react-native';
import { patch } from '#/base/store';
import { openFile } from '#/chat/attachments/fileActions';
import type { ChatStore } from '#/chat/chatState';
import type { ChatView } from '#/chat/chatView';
import { showSendFailure } from '#/chat/menus/messageQuestions';
import type { MessageCallbacks } from '#/chat/types';
import { t } from '#/i18n/t';
import { forwardPlan } from '#/model/messages/forwarding';
import type { MessageRow } from '#/model/records';
import { toast } from '#/ui/overlays/toast';

/**
 * These six members must also be enough for `openFile`, which receives the same view.
 */
type View = Pick<ChatView, 'props' | 'state' | 'position' | 'composing' | 'reveal' | 'openSheet'>;

/**
 * Callbacks that need the screen's props call `props()` at the moment of the press, so this object
 * can outlive a render. Reading `props()` once up here would tie them to the props of that moment.
 * `reveal`, `openSheet` and `position.grow` are taken off their objects, so they must work without
 * `this`.
 */
export function createMessageCallbacks(view: View): MessageCallbacks {
  const { props, state, position, composing, reveal, openSheet } = view;
  return {
    react: (message, emoji) => props().onReact(message.id, emoji),
    reply: (message) => composing.reply(message),
    menu(message, href) {
      // No action applies to a message that is still being sent.
      if (message.from === 'me' && message.status === 'sending') return;
      // The sheet state keeps the message as it was at the press. `MessageMenu` looks up the
      // current one by its id.
      openSheet({ kind: 'messageMenu', message, href });
    },
    dates: () => openSheet({ kind: 'jumpDate' }),
    retry: (message) => props().onRetry(message),
    failed: (message) => showSendFailure(props(), message),
    cancelUpload: (message) => props().onCancelUpload(message),
    openImage: ({ id }) => openSheet({ kind: 'viewer', messageId: id }),
    openFile: (message) => openFile(view, message),
    openPart: ({ id }, block) => openSheet({ kind: 'blockPreview', messageId: id, block }),
    grow: position.grow,
    quote: (replied) => position.jumpTo(replied.id),
    revealReply: (messageId) => void reveal(messageId),
    profile(userId) {
      Keyboard.dismiss();
      props().onProfile({ kind: 'person', userId, chatId: props().chat.id });
    },
    togglePicked: (message) => togglePicked(state, message),
  };
}

/**
 * A missing `picked` counts as empty, so the first pick creates the array. Taking out the last one
 * leaves an empty array, not undefined: ['a', 'b'] becomes ['b'] and then [].
 */
function togglePicked(state: ChatStore, message: MessageRow) {
  const { picked = [] } = state.get();
  // Tested before `forwardPlan`, so a picked message can be taken out even if it can no longer be
  // forwarded.
  if (picked.includes(message.id)) {
    patch(state, { picked: picked.filter((id) => id !== message.id) });
  } else if (forwardPlan(message)) {
    // New ids go to the end, so the array is in the order of picking, not of the chat.
    patch(state, { picked: [...picked, message.id] });
  } else {
    toast(t('mob.chat.cannotForward'));
  }
}
