/** Builds the engine's input from the account, and connects the engine's callbacks. */

import type { UserId } from '#/base/ids';
import type { Store } from '#/base/store';
import { noteE2eeError } from '#/crypto/notices';
import type { E2EE, E2eeNotices } from '#/crypto/types';
import type { EngineInput } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { isAppLocked, isFloating } from '#/lock/appLock';
import { drafts } from '#/model/chats/drafts';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import type { LocalStore } from '#/store/types';
import { Alert } from '#/ui/overlays/dialogs';
import type { AccountEvents } from './events';
import type { Navigation } from './navigation';

interface Sources {
  userId?: UserId;
  local?: LocalStore;
  e2ee: Store<E2EE | undefined>;
  chats: Store<ChatRow[]>;
  notices: Store<E2eeNotices>;
  /**
   * The engine gets this same object as `streamingRef`. Passing on the boolean instead would cut
   * the two apart.
   */
  streaming: { current: boolean };
  navigation: Navigation;
  events: AccountEvents;
  signal: AbortSignal;
}

/** Returns the current input. Once the account has ended, it has no user and no store. */
export function engineInput(account: Sources): () => EngineInput {
  const { userId, local, chats, notices, navigation, events } = account;
  // Made once and spread into each input, so the callbacks stay the same functions from one input
  // to the next.
  const constant = {
    api: chatApi,
    setChats: chats.change,
    keepRemoved: true,
    streamingRef: account.streaming,
    isVisible: () => appLife.state() === 'active' && !isAppLocked() && !isFloating(),
    onNotice(text) {
      // A notice can still arrive after the account has ended, and is then dropped.
      if (!account.signal.aborted) Alert.alert(t('mob.app.noticeTitle'), text);
    },
    onE2EEError: (error, chatId) => notices.change((now) => noteE2eeError(now, chatId, error.code)),
    // The draft is emptied whatever the reason, but only a deleted chat is closed, and only if it
    // is the open one.
    onGone(chatId, reason) {
      events.chatEmptied.notify(chatId);
      drafts.set(chatId, '');
      if (reason === 'deleted') navigation.closeIfOpen(chatId);
    },
    onSignal: events.signal.notify,
    onStreamReady: events.streamReady.notify,
    onStreamClosed: events.streamClosed.notify,
    onCallHistory: events.callHistory.notify,
    onIncoming: events.incoming.notify,
    onDeviceSchedule: events.deviceSchedule.notify,
  } satisfies Partial<EngineInput>;

  // The open chat, the key manager and the end of the account are read at each call, so a result
  // must not be kept. While `renew` waits for the device id, for example, `e2ee` is undefined
  // here, and a later call returns the new manager.
  return () => {
    if (!userId || account.signal.aborted) return { ...constant, enabled: false };
    const activeId = navigation.state.get().openId;
    return { ...constant, enabled: true, meId: userId, local, e2ee: account.e2ee.get(), activeId };
  };
}
