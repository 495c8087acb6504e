/** Publishes conversations as the rows on screen, merged with this device's local state. */

import type { ChatId } from '#/base/ids';
import { isSameList } from '#/base/lists';
import { withDevicePreviews } from '#/engine/device/removedChats';
import type { ChatHistory } from '#/engine/queues.types';
import { withPendingReads } from '#/engine/reads/readQueue';
import { withClearedActivity, withRow } from '#/engine/rows';
import { withDeviceScheduled } from '#/engine/schedule/deviceScheduled';
import type { Engine } from '#/engine/types';
import type { ChatRow, Conversation } from '#/model/records';
import { markRow, mergeKeepingRemoved } from './mergeChats';
import { withHistory } from './mergeMessages';
import type { SyncRun } from './runState';

/**
 * Whether older messages exist is taken from the chat's page cache, not from the history itself.
 * Without a cache the answer is no.
 */
function withOlderMark(engine: Engine, history: ChatHistory): ChatHistory {
  const cache = engine.state.historyPages.get(history.id);
  return { ...history, hasOlder: cache !== undefined && !cache.exhausted };
}

/** Shows the history of one chat, and leaves the rest of its row as it is. */
export function publishHistory(engine: Engine, chat: Conversation, history: ChatHistory): void {
  const shown = withOlderMark(engine, history);
  engine.input.setChats((rows) => {
    // A row changed here has no entry in the sources of `mergeChats`, so the next `publish` builds
    // it anew.
    const next = withRow(rows, chat.id, (row) =>
      row.live ? withHistory(row, chat, engine.input.meId!, shown) : row,
    );
    // Puts changes that the server hasn't answered yet back on top, or the history just read could
    // undo them on screen.
    return engine.state.unanswered.layOver(next, rows);
  });
}

/** The row of `untouched` stays as it is on screen. */
export function publish(
  engine: Engine,
  run: SyncRun,
  chats: Conversation[],
  history?: ChatHistory,
  untouched?: ChatId,
): void {
  const { input, state, queues, parts } = engine;
  const shown = history && withOlderMark(engine, history);
  const removed = withDevicePreviews(state.removedChats, (id) => state.devicePreviews.get(id));
  const pending = queues.reads.pending();
  // Pending marks come last and so win: with 10 confirmed and 12 pending for a chat, 12 counts.
  const marks =
    run.readsConfirmed.size > 0 ? new Map([...run.readsConfirmed, ...pending]) : pending;
  const read = withPendingReads(chats, marks);
  const scheduled = parts.scheduling.entries();
  // A new day or connection changes this, so rows are rebuilt even if their conversations are the
  // same.
  const epoch = `${run.dayStamp} ${run.connections}`;

  const isPlain = state.clearedActivity.size === 0 && scheduled.length === 0;
  const finish = (row: ChatRow) =>
    withDeviceScheduled(
      withClearedActivity(row, state.clearedActivity.get(row.id)),
      state.knownChats.get(row.id),
      scheduled,
    );
  input.setChats((rows) => {
    const merged = mergeKeepingRemoved(rows, read, removed, input.meId!, shown, epoch);
    // `markRow` carries the source over to the finished row. A plain `map` would lose it, and the
    // next merge would rebuild the row. As kept rows pass through here again, `finish` has to cope
    // with its own result.
    const finished = isPlain ? merged : merged.map((row) => markRow(row, finish));
    const kept = untouched && rows.find(({ id }) => id === untouched);
    // Done before `layOver`, so unanswered changes still reach the untouched row.
    const shownRows = kept ? withRow(finished, kept.id, () => kept) : finished;
    const next = state.unanswered.layOver(shownRows, rows);
    return isSameList(rows, next) ? rows : next;
  });
}
