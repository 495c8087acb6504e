/** What the engine is told about the shell, and what the shell does when the engine calls. */

import { noteE2eeError } from '#/crypto/notices';
import type { EngineInput } from '#/engine/liveChats.types';
import { syncScheduleReminders, wakeForSchedule } from '#/engine/schedule/scheduleReminders';
import { t } from '#/i18n/t';
import { isAppLocked, isFloating } from '#/lock/appLock';
import { drafts } from '#/model/chats/drafts';
import { chatApi } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { Alert } from '#/ui/overlays/dialogs';
import type { ShellParts } from './shell';

type Known = Pick<ShellParts, 'chats' | 'notices' | 'account' | 'session' | 'navigation'>;

export function engineInput({ chats, notices, account, session, navigation }: Known) {
  // Built once, so these callbacks stay the same functions in every input that is handed out.
  const constant = {
    api: chatApi,
    setChats: chats.change,
    keepRemoved: true,
    // A function, so the answer holds for the moment of asking: the app must be active, unlocked
    // and not floating.
    isVisible: () => appLife.state() === 'active' && !isAppLocked() && !isFloating(),
    onNotice: (text) => Alert.alert(t('mob.app.noticeTitle'), text),
    onE2EEError: (error, chatId) => notices.change((now) => noteE2eeError(now, chatId, error.code)),
    // The draft goes whatever the reason, but the screen closes only for 'deleted'. Any other
    // reason leaves an open chat showing.
    onGone(chatId, reason) {
      drafts.set(chatId, '');
      if (reason === 'deleted') navigation.closeIfOpen(chatId);
    },
    onDeviceSchedule(waiting) {
      syncScheduleReminders(waiting);
      wakeForSchedule(waiting);
    },
  } satisfies Partial<EngineInput>;

  // Reads the three stores anew at each call, so the engine gets the current account, user and
  // open chat.
  return (): EngineInput => {
    const { local, e2ee } = account.objects.get();
    const { phase, userId } = session.state.get();
    const { openId } = navigation.state.get();
    // A user id alone is not enough: during sign-in it can be known while the phase is still
    // 'auth'.
    const enabled = phase === 'ready' && userId !== undefined;
    return { ...constant, local, e2ee, meId: userId, enabled, activeId: openId };
  };
}
