/**
 * Tapped notifications of messages. The chat may not be listed yet when the tap started the app:
 * it then opens as soon as it is, and is forgotten when the server's list came without it.
 */
import type { Off } from '#/base/listeners';
import { createStore, patch, type Store } from '#/base/store';
import type { ChatRow } from '#/model/records';
import type { PushTap } from '#/net/types';

export interface TapState {
  /** It is known whether a tap started the app. */
  isChecked: boolean;
  waitingId?: string;
}

export interface TapOptions {
  chats: Store<ChatRow[]>;
  isLive(): boolean;
  open(chatId: string): void;
  onPushTap(onTap: (tap: PushTap) => void, onSettled: () => void): Off;
}

export type Taps = ReturnType<typeof createTaps>;

export function createTaps({ chats, isLive, open, onPushTap }: TapOptions) {
  const state = createStore<TapState>({ isChecked: false });

  /** To be called whenever the list or its freshness changed. */
  function follow() {
    const { waitingId } = state.get();
    if (!waitingId) return;
    const isListed = chats.get().some(({ id }) => id === waitingId);
    if (!isListed && !isLive()) return;
    patch(state, { waitingId: undefined });
    if (isListed) open(waitingId);
  }

  return {
    state,
    follow,
    forget: () => patch(state, { waitingId: undefined }),
    start: (): Off =>
      onPushTap(
        ({ type, conversationId }) => {
          if (type !== 'message' || !conversationId) return;
          patch(state, { waitingId: conversationId });
          const isListed = chats.get().some(({ id }) => id === conversationId);
          if (isListed) follow();
        },
        () => patch(state, { isChecked: true }),
      ),
  };
}
