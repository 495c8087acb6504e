/**
 * An account's starred messages, stored only on this device as one list, newest first. Changes run
 * one at a time, so that none is lost.
 */

import type { ChatId, MessageId } from '#/base/ids';
import { parseList } from '#/base/json';
import { isSameList } from '#/base/lists';
import { createSerial } from '#/base/serial';
import { isDelivered } from '#/model/chats/chatRules';
import type { ChatRow, MessageRow } from '#/model/records';

export interface Star {
  chatId: ChatId;
  id: MessageId;
  /**
   * Lets `resolveStars` fetch the message from the device by asking for the one just before `seq +
   * 1`.
   */
  seq: number;
  /** When it was set, ISO 8601. */
  at: string;
}

/**
 * Enough to remove a star; both parts are needed, as stars are compared by chat and message
 * together.
 */
export type StarId = readonly [chatId: ChatId, id: MessageId];

/** What stars need of the device's store; without metadata they last as long as the app runs. */
export interface StarMeta {
  getMeta?(key: string): Promise<string | null>;
  setMeta?(key: string, text: string | null): Promise<void>;
}

export type StarStore = ReturnType<typeof createStars>;

export const MAX_STARS = 500;
const KEY = 'stars';

/**
 * Joins both ids into one string so that they can be compared and kept in a Set, where pairs would
 * be compared by reference.
 */
export const starKey = (chatId: ChatId, id: MessageId) => `${chatId} ${id}`;
const keyOf = (star: Star) => starKey(star.chatId, star.id);

export const canStar = (chat: ChatRow, message: MessageRow) =>
  Boolean(chat.live && !message.op) &&
  chat.type !== 'space' &&
  message.kind !== 'system' &&
  isDelivered(message);

/**
 * A store should offer both metadata methods or neither: reading and writing each fall back to
 * memory separately, and with only one of them they would use different places.
 */
export function createStars(store: StarMeta) {
  const inTurn = createSerial();
  let inMemory: string | null = null;

  const read = async () => readStars(store.getMeta ? await store.getMeta(KEY) : inMemory);

  async function write(stars: Star[]) {
    // An empty list is stored as null, which reads back as no stars.
    const text = stars.length > 0 ? JSON.stringify(stars) : null;
    if (store.setMeta) await store.setMeta(KEY, text);
    else inMemory = text;
  }

  // Reading, changing and writing happen within one turn, so a change always works on the result
  // of the one before it. A failed read rejects before anything is written. The caller gets the
  // resulting list, or the old one when nothing changed and the write was skipped.
  const update = (change: (stars: Star[]) => Star[]) =>
    inTurn(async () => {
      const old = await read();
      const changed = change(old);
      if (isSameList(old, changed)) return old;
      await write(changed);
      return changed;
    });

  return {
    list: () => inTurn(read),
    // Copies just the four fields, so extra properties of the given object are not stored.
    // Starring again replaces the old entry and moves it to the front; past 500, the last one is
    // dropped.
    add: ({ chatId, id, seq, at }: Star) =>
      update((stars) => {
        const others = stars.filter((star) => keyOf(star) !== starKey(chatId, id));
        return [{ chatId, id, seq, at }, ...others].slice(0, MAX_STARS);
      }),
    remove(messages: readonly StarId[]) {
      const keys = new Set(messages.map(([chatId, id]) => starKey(chatId, id)));
      return update((stars) => stars.filter((star) => !keys.has(keyOf(star))));
    },
    removeChat: (chatId: ChatId) =>
      update((stars) => stars.filter((star) => star.chatId !== chatId)),
  };
}

/**
 * Invalid entries are dropped one by one, so a damaged star does not cost the others. They leave
 * the stored text with the next change that writes.
 */
const readStars = (text: string | null): Star[] => parseList(text).filter(isStar);

function isStar(entry: unknown): entry is Star {
  const star = entry as Partial<Star> | null;
  return (
    typeof star?.chatId === 'string' &&
    typeof star.id === 'string' &&
    typeof star.seq === 'number' &&
    typeof star.at === 'string'
  );
}
