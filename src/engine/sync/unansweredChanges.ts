/**
 * What the user has changed in the rows. A pass may have read the chat before, so each change is laid
 * over whatever is shown, until a pass that began after the server's answer has read the chat: what
 * was there before must not come back in between.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { withMessage, withRow } from '#/engine/rows';
import type { ChatRow, MessageRow } from '#/model/records';
import { markRow } from './mergeChats';
import { isSame } from './sameRecord';

interface UnansweredChange {
  readonly chatId: ChatId;
  change(row: ChatRow): ChatRow;
  isAnswered: boolean;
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
  /**
   * Call it when a pass begins to read. The result drops the changes that are in what it then read;
   * without an id it has read all chats.
   */
  beginRead(): (chatIds?: ReadonlySet<ChatId>) => void;
  layOver(rows: ChatRow[]): ChatRow[];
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
    beginRead() {
      const answered = [...changes].filter(([, { isAnswered }]) => isAnswered);
      return (chatIds) => {
        for (const [key, change] of answered) {
          const isRead = !chatIds || chatIds.has(change.chatId);
          if (isRead && changes.get(key) === change) changes.delete(key);
        }
      };
    },
    layOver(rows) {
      let next = rows;
      for (const { chatId, change } of changes.values()) {
        next = withRow(next, chatId, (row) => markRow(row, change));
      }
      return next;
    },
  };
}
