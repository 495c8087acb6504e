/**
 * The view state of an open conversation. Each region subscribes only to the part that it renders,
 * so that typing never renders the message list again.
 */
import type { MessageId } from '#/base/ids';
import { createStore, type Store } from '#/base/store';
import type { MessageRow } from '#/model/records';
import type { ChatSheet } from './sheets/chatSheet';

export interface TextRange {
  start: number;
  end: number;
}

export interface ChatState {
  /** The composer's text, as typed. */
  text: string;
  /** Where the next typed character goes. */
  cursor: number;
  /** The field's current selection; undefined while it has no focus. */
  selection?: TextRange;
  /** A selection to push into the field; cleared when the field next reports its selection. */
  forced?: TextRange;
  replyTo?: MessageRow;
  editing?: MessageRow;
  /** The sheet, menu or viewer that is open. There is at most one. */
  sheet?: ChatSheet;
  /**
   * Defined while the search bar is open. Older messages may still have a hit: `isLooking` while they
   * are being loaded, `hasFailed` when they could not be.
   */
  search?: { query: string; hitId?: MessageId; isLooking?: boolean; hasFailed?: boolean };
  /** The user turned to the search after the message that is being answered or edited. */
  isSearchLatest?: boolean;
  /** Selected message ids in the order they were picked; undefined outside selection mode. */
  picked?: readonly string[];
  /** The list is scrolled away from the newest message. */
  isAway: boolean;
  /** The list renders more rows than usual while it jumps to a distant one. */
  isFarJump: boolean;
  /** Older messages are being loaded for a jump or a search. */
  isSeeking: boolean;
  /** The message that is highlighted after a jump. */
  flashedId?: MessageId;
}

export type ChatStore = Store<ChatState>;

export const createChatState = (initial: Partial<ChatState> = {}): ChatStore =>
  createStore<ChatState>({
    text: '',
    cursor: 0,
    isAway: false,
    isFarJump: false,
    isSeeking: false,
    ...initial,
  });
