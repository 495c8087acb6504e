/**
 * Tells the senders of messages that did not open here, so that they can show it and start new
 * sessions. Sent as a hidden control message, once per message, while the chat is open on screen.
 */

import { type ChatId, newMessageId, type UserId } from '#/base/ids';
import { encodeControl } from '#/crypto/controls';
import type { DeviceRef, UnopenedBatch } from '#/crypto/types';
import type { SendOwner } from '#/engine/queues.types';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import type { LocalStore } from '#/store/types';
import {
  loadPauses,
  lockedToReport,
  rememberReported,
  reportedIds,
  savePauses,
} from '#/store/unopenedMessages';
import { openingEnded } from './acceptKeys';
import { rememberControls } from './handledControls';
import { sealAndSend } from './sealAndSend';

/**
 * A report is due for the open, encrypted chat while the app is visible, if ids are queued or the
 * last scan stopped elsewhere than the fetched position. With 40 fetched and no scan yet,
 * undefined differs from 40, so the chat is due. After the scan both are 40, and only queued ids
 * count.
 */
export function isReportDue(engine: Engine): string | undefined {
  const { state, input, unopened } = engine;
  const open = input.activeId ? state.knownChats.get(input.activeId) : undefined;
  if (!open?.e2ee || !input.isVisible()) return undefined;
  const isUnscanned = state.reportScanSeq.get(open.id) !== state.fetchedSeq.get(open.id);
  return unopened.has(open.id) || isUnscanned ? open.id : undefined;
}

async function scan(
  engine: Engine,
  store: LocalStore,
  chatId: ChatId,
  meId: UserId,
  check: SendOwner['check'],
) {
  const { fetchedSeq, reportScanSeq } = engine.state;
  const upTo = fetchedSeq.get(chatId);
  const since = reportScanSeq.get(chatId);
  if (upTo === undefined || upTo === since) return;
  // The first scan of a chat has no lower bound and covers what the store holds. Later ones pass
  // the old mark and the new one, such as 40 and 55.
  const range = since === undefined ? { check } : { since, upTo, check };
  for (const { id, device } of await lockedToReport(store, chatId, meId, range)) {
    engine.unopened.note(chatId, id, device);
  }
  // The mark moves only after the ids are queued. If the lookup throws, the old mark stays and the
  // same range is scanned again.
  reportScanSeq.set(chatId, upTo);
}

async function sendReport(
  engine: Engine,
  store: LocalStore,
  chatId: ChatId,
  batch: UnopenedBatch,
  owner: SendOwner,
) {
  const enc = engine.input.e2ee!;
  const chat = engine.state.knownChats.get(chatId)!;
  const id = newMessageId();
  // Record the id before sending, so that the copy that comes back is never shown.
  engine.state.handledControlIds.add(id);
  await rememberControls(store, chatId, [id]);
  const fresh: DeviceRef[] = batch.fresh;
  await sealAndSend({
    enc,
    userIds: chat.members.map(({ userId }) => userId),
    text: encodeControl({ t: 'unopened', ids: batch.ids }),
    fresh,
    check: owner.check,
    post: (copies) => owner.api.sendSealed(chatId, id, copies, undefined, undefined, true),
  });
  owner.check();
  // Ids count as reported only once the post has succeeded. Stored earlier, a failed batch would
  // be dropped by the next run instead of sent.
  await rememberReported(store, chatId, batch.ids);
}

/** Never fails: a batch that was not sent goes back into the queue. */
export async function reportUnopened(engine: Engine, run: SyncRun, chatId: ChatId): Promise<void> {
  const { local: store, e2ee, meId } = engine.input;
  const { unopened } = engine;
  if (run.reportInFlight || !store || !e2ee || !meId || !engine.state.knownChats.has(chatId))
    return;
  const owner = engine.sendOwner();
  if (!owner.valid()) return;
  // Nothing is awaited between testing this flag and setting it, so two calls on one run cannot
  // both get through.
  run.reportInFlight = true;
  let batch: UnopenedBatch | null = null;
  try {
    await openingEnded(engine);
    await scan(engine, store, chatId, meId, owner.check);
    if (!run.pausesLoaded) await loadPauses(store, unopened);
    run.pausesLoaded = true;
    // A first scan can queue ids that were reported before, so these must be dropped before the
    // batch is taken.
    if (unopened.has(chatId)) unopened.drop(chatId, await reportedIds(store, chatId));
    owner.check();
    batch = unopened.take(chatId);
    if (!batch) return;
    await savePauses(store, unopened);
    await sendReport(engine, store, chatId, batch, owner);
  } catch {
    // A failure before the batch was taken leaves nothing to put back. If the owner is no longer
    // valid, the batch is not restored either.
    if (batch && owner.valid()) unopened.restore(chatId, batch);
  } finally {
    run.reportInFlight = false;
  }
}
