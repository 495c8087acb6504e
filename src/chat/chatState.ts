/**
 * The view state of an open conversation. Each region follows only the part that it draws, so
 * that typing never reaches the message list.
 */
import { useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';
import type { MessageRow } from '#/model/records';

export interface TextRange {
  start: number;
  end: number;
}

export interface ChatState {
  /** The composer's text, as typed. */
  text: string;
  /** Where the next typed character goes. */
  cursor: number;
  /** A selection that the field must take over; gone once it has. */
  forced?: TextRange;
  replyTo?: MessageRow;
  editing?: MessageRow;

  /** The message whose menu is open, and the link that was pressed in it. */
  menu?: { message: MessageRow; href?: string };
  isChatMenuOpen: boolean;
  /** Ids in the order they were picked; missing outside selection mode. */
  picked?: readonly string[];
  /** Messages that wait for the choice of a chat. */
  forwarding?: readonly MessageRow[];

  /** The list stands away from its newest end. */
  isAway: boolean;
  /** The list draws far more rows than usual, on its way to a distant one. */
  isFarJump: boolean;
  flashedId?: string;
}

export const START: ChatState = {
  text: '',
  cursor: 0,
  isChatMenuOpen: false,
  isAway: false,
  isFarJump: false,
};

export type ChatStateHolder = ReturnType<typeof createChatState>;

export function createChatState(start: Partial<ChatState> = {}) {
  let state: ChatState = { ...START, ...start };
  const { subscribe, notify } = createListeners();
  return {
    get: () => state,
    subscribe,
    /** Tells nobody when everything stays as it was. */
    patch(part: Partial<ChatState>) {
      const next = { ...state, ...part };
      const keys = Object.keys(part) as (keyof ChatState)[];
      if (keys.every((key) => Object.is(state[key], next[key]))) return;
      state = next;
      notify();
    },
  };
}

/** `select` must give the same value for the same state. */
export function useChatState<V>(holder: ChatStateHolder, select: (state: ChatState) => V): V {
  const read = () => select(holder.get());
  return useSyncExternalStore(holder.subscribe, read, read);
}
