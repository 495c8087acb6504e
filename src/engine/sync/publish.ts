/** Publishes conversations as the rows on screen, merged with this device's local state. */

import { isSameList } from '#/base/lists';
import { withDevicePreviews } from '#/engine/device/removedChats';
import type { ChatHistory } from '#/engine/queues.types';
import { withPendingReads } from '#/engine/reads/readQueue';
import { withLaterActivity } from '#/engine/rows';
import { withDeviceScheduled } from '#/engine/schedule/deviceScheduled';
import type { Engine } from '#/engine/types';
import type { ChatRow, Conversation } from '#/model/records';
import { markRow, mergeKeepingRemoved } from './mergeChats';
import type { SyncRun } from './runState';

export function publish(
  engine: Engine,
  run: SyncRun,
  chats: Conversation[],
  history?: ChatHistory,
): void {
  const { input, state, queues, parts } = engine;
  const cache = history && state.historyPages.get(history.id);
  const shown = history && { ...history, hasOlder: cache !== undefined && !cache.exhausted };
  const removed = withDevicePreviews(state.removedChats, (id) => state.devicePreviews.get(id));
  const pending = queues.reads.pending();
  const marks =
    run.readsConfirmed.size > 0 ? new Map([...run.readsConfirmed, ...pending]) : pending;
  const read = withPendingReads(chats, marks);
  const scheduled = parts.scheduling.entries();
  const epoch = `${run.dayStamp} ${run.connections}`;

  const isPlain = state.clearedActivity.size === 0 && scheduled.length === 0;
  // A chat that was cleared on this device keeps the list position of its newest message.
  const finish = (row: ChatRow) =>
    withDeviceScheduled(
      withLaterActivity(row, state.clearedActivity.get(row.id)),
      state.knownChats.get(row.id),
      scheduled,
    );
  input.setChats((rows) => {
    const merged = mergeKeepingRemoved(rows, read, removed, input.meId!, shown, epoch);
    const next = isPlain ? merged : merged.map((row) => markRow(row, finish));
    return isSameList(rows, next) ? rows : next;
  });
}
