/**
 * Edits and deletions that the rows show before the server has them. A pass may have read the message
 * before, so they are applied to its rows again: the old text must not come back in between.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { withMessage, withRow } from '#/engine/rows';
import type { Engine } from '#/engine/types';
import type { ChatRow, MessageRow } from '#/model/records';

export interface UnansweredChange {
  readonly chatId: ChatId;
  change(row: MessageRow): MessageRow;
  /** Complete: the next pass reads the message with this change. */
  isDone?: boolean;
}

type Changes = Map<MessageId, UnansweredChange>;

export function addUnanswered(
  { state: { unanswered } }: Engine,
  id: MessageId,
  added: UnansweredChange,
) {
  unanswered.set(id, added);
  return {
    done() {
      added.isDone = true;
    },
    /** The change has failed. A newer one stays. */
    drop() {
      if (unanswered.get(id) === added) unanswered.delete(id);
    },
  };
}

/** Call it when a pass begins to read. */
export function dropDone(changes: Changes): void {
  for (const [id, { isDone }] of changes) if (isDone) changes.delete(id);
}

export function withUnanswered(rows: ChatRow[], changes: Changes): ChatRow[] {
  let next = rows;
  for (const [id, { chatId, change }] of changes) {
    next = withRow(next, chatId, (row) =>
      withMessage(row, id, (message) => (message.deleted ? message : change(message))),
    );
  }
  return next;
}
