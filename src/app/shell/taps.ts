/**
 * Opens the chat of a tapped message notification. When the tap started the app, the chat may not
 * be listed yet: it opens once it is, and is forgotten if the server's list comes without it.
 */
import type { Account } from '#/app/account/account';
import type { ChatId } from '#/base/ids';
import { type Off, offAll } from '#/base/listeners';
import { createStore, patch, type Store } from '#/base/store';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { PushTap } from '#/net/types';
import { onChatsChange } from './onChatsChange';

interface TapState {
  /** It is known whether a tap started the app. */
  isChecked: boolean;
  waitingId?: ChatId;
}

export interface TapOptions {
  account: Store<Account | undefined>;
  onPushTap(onTap: (tap: PushTap) => void, onSettled: () => void): Off;
}

export type Taps = ReturnType<typeof createTaps>;

/** The time that a connected app has to read the list again after a tap. */
const READ_AGAIN_MS = 10_000;

export function createTaps({ account, onPushTap }: TapOptions) {
  const state = createStore<TapState>({ isChecked: false });
  const forget = () => patch(state, { waitingId: undefined });
  /** Meanwhile the chat may be missing only because the list is from before the tap. */
  let readAgainWait = NO_WAIT;

  const isLive = () => !!account.get()?.engine.snapshot().live;

  function openIfListed(chatId: ChatId): boolean {
    const running = account.get();
    if (!running?.chats.get().some(({ id }) => id === chatId)) return false;
    forget();
    running.navigation.open(chatId);
    running.events.chatTapped.notify();
    return true;
  }

  function onTap({ type, conversationId }: PushTap) {
    if (type !== 'message' || !conversationId) return;
    if (openIfListed(conversationId)) return;
    readAgainWait = isLive() ? waitFor(READ_AGAIN_MS) : NO_WAIT;
    patch(state, { waitingId: conversationId });
  }

  function onListChange() {
    const { waitingId } = state.get();
    if (!waitingId || openIfListed(waitingId)) return;
    if (isLive() && !isWaiting(readAgainWait)) forget();
  }

  return {
    state,
    forget,
    start: (): Off =>
      offAll(
        onChatsChange(account, onListChange),
        onPushTap(onTap, () => patch(state, { isChecked: true })),
      ),
  };
}
