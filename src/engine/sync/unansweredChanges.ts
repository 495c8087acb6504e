/**
 * What the user has changed in the rows. A pass may have read the chat before, so each change is laid
 * over whatever is shown, until a pass that began after the server's answer has read the chat: what
 * was there before must not come back in between.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { isSame } from '#/base/sameRecord';
import { withMessage, withRow } from '#/engine/rows';
import type { ChatRow, MessageRow } from '#/model/records';

interface UnansweredChange {
  readonly chatId: ChatId;
  change(row: ChatRow): ChatRow;
  isAnswered: boolean;
  /** A history that was read without the change was shown with it. */
  isOverHistory?: boolean;
}

export interface ShownChange {
  /** The server has carried it out, or it never needed the server. */
  answered(): void;
  /** It has failed. A newer change under the same key stays. */
  drop(): void;
}

export interface UnansweredChanges {
  /** Replaces an earlier change under the same key. */
  add(key: string, chatId: ChatId, change: UnansweredChange['change']): ShownChange;
  /** Drops the changes whose keys begin with this. */
  dropAll(keyStart: string): void;
  /**
   * Call it when a pass begins to read. The result drops and returns the changes that are in what it
   * then read.
   */
  beginRead(): (isRead: (chatId: ChatId) => boolean) => UnansweredChange[];
  /** `shown` are the rows on screen, which are reused if they show the same. */
  layOver(rows: ChatRow[], shown: readonly ChatRow[]): ChatRow[];
}

/** An equal result counts as no change, so that the row isn't rendered again. */
const keepingSame =
  <T>(change: (record: T) => T) =>
  (record: T): T => {
    const next = change(record);
    return isSame(record, next) ? record : next;
  };

/** Changes one message of a row, unless it is deleted. */
export const inMessage = (id: MessageId, change: (message: MessageRow) => MessageRow) => {
  const changeLeft = keepingSame((message: MessageRow) =>
    message.deleted ? message : change(message),
  );
  return (row: ChatRow) => withMessage(row, id, changeLeft);
};

export function createUnansweredChanges(): UnansweredChanges {
  const changes = new Map<string, UnansweredChange>();

  function changedRow(row: ChatRow): ChatRow {
    let next = row;
    for (const one of changes.values()) {
      if (one.chatId !== row.id) continue;
      const changed = one.change(next);
      if (changed.messages !== next.messages) one.isOverHistory = true;
      next = changed;
    }
    return next;
  }

  return {
    add(key, chatId, change) {
      const added: UnansweredChange = { chatId, change: keepingSame(change), isAnswered: false };
      // The newest change is laid over the others.
      changes.delete(key);
      changes.set(key, added);
      return {
        answered() {
          added.isAnswered = true;
        },
        drop() {
          if (changes.get(key) === added) changes.delete(key);
        },
      };
    },
    dropAll(keyStart) {
      for (const key of changes.keys()) if (key.startsWith(keyStart)) changes.delete(key);
    },
    beginRead() {
      const answered = [...changes].filter(([, { isAnswered }]) => isAnswered);
      return (isRead) => {
        const read = answered.filter(([key, change]) => {
          return changes.get(key) === change && isRead(change.chatId);
        });
        for (const [key] of read) changes.delete(key);
        return read.map(([, change]) => change);
      };
    },
    layOver(rows, shown) {
      const chatIds = new Set([...changes.values()].map(({ chatId }) => chatId));
      return [...chatIds].reduce((next, chatId) => {
        const before = shown.find(({ id }) => id === chatId);
        return withRow(next, chatId, (row) => {
          const changed = changedRow(row);
          return before && isSame(before, changed) ? before : changed;
        });
      }, rows);
    },
  };
}
