/**
 * The steps of a pass for groups that the user is no longer in: recording them, fetching their exit
 * notice, and maintaining their stored messages.
 */
import { ApiError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { pruneIfDue } from '#/engine/device/expiry';
import { newestStored } from '#/engine/device/goneHere';
import { exitKnown, expireRemoved, noteRemoved, withExit } from '#/engine/device/removedChats';
import { setDevicePreview } from '#/engine/engineState';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import type { ExitNotice } from '#/net/types';
import { SAVED_REMOVED } from './firstPaint';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import type { SyncRun } from './runState';

/** Replaces the groups, which the next rows show, and saves them for the next start. */
export async function setRemoved(engine: Engine, removed: Map<ChatId, Conversation>) {
  // The state changes before the first await, so callers that don't wait for the saving already
  // work with the new groups.
  engine.state.removedChats = removed;
  engine.state.outdated.rowsChanged();
  // JSON would turn a Map into an empty object, so its values are saved as an array.
  const text = removed.size > 0 ? JSON.stringify([...removed.values()]) : null;
  await engine.input.local?.setMeta(SAVED_REMOVED, text).catch(() => {
    // The groups stay in memory, and their next change saves them again.
  });
}

export function keepRemovedGroups(pass: Pass) {
  const { engine, run, known } = pass;
  const { state, input } = engine;
  // Until the run is live, the saved list stands in for the previous pass, so that a group that
  // vanished between two runs can be noticed. Without a saved list the base is empty.
  const base = run.live ? pass.previous : new Map(run.restoredList?.map((chat) => [chat.id, chat]));
  if (input.keepRemoved) {
    const next = noteRemoved(state.removedChats, base, known, state.leaving);
    if (next) void setRemoved(engine, next);
  }
  // A chat that is listed now but was not before has come back. While both lists hold it, the user
  // may still be leaving, and without the mark the group would later be announced as lost.
  for (const id of state.leaving) if (known.has(id) && !base.has(id)) state.leaving.delete(id);
  // A group that is back can be lost again, and then needs a new request for its notice.
  for (const id of run.exitAsked) if (known.has(id)) run.exitAsked.delete(id);
}

/**
 * Whether asking again is pointless: a 404 is final, while a 408, 429 or 503 and errors other than
 * `ApiError` are not.
 */
const isFinal = (error: unknown) =>
  error instanceof ApiError &&
  error.status >= 400 &&
  error.status < 500 &&
  error.status !== 408 &&
  error.status !== 429;

/** The notice as the last message of its group. */
function asLastMessage(chat: Conversation, notice: ExitNotice): KeptMessage | undefined {
  // A `seq` of 0 is accepted, but an empty `createdAt` counts as missing.
  if (notice.seq === undefined || !notice.createdAt) return undefined;
  const { id, body, createdAt, seq } = notice;
  const senderId = notice.senderId ?? '';
  return { id, body, createdAt, seq, senderId, conversationId: chat.id, kind: 'system' };
}

/** Asks once per run for each group; only a transient failure allows another request. */
async function askExit(engine: Engine, run: SyncRun, chat: Conversation, notify: boolean) {
  if (run.exitAsked.has(chat.id)) return;
  // Marked before the request, so that a pass that runs meanwhile doesn't ask a second time.
  run.exitAsked.add(chat.id);
  try {
    const notice = await engine.input.api.exit(chat.id, run.signal);
    if (run.signal.aborted) return;
    if (notify && notice.body.startsWith('removed:')) {
      engine.input.onRemovedFrom?.({ conversation: chat, notice });
    }
    const last = asLastMessage(chat, notice);
    // Reads the groups after the answer has come, because another answer may have replaced the map
    // meanwhile, and building on the older one would lose that change.
    const next = last && withExit(engine.state.removedChats, chat.id, last);
    if (!next) return;
    await setRemoved(engine, next);
    engine.kickPass();
  } catch (error) {
    if (!isFinal(error)) run.exitAsked.delete(chat.id);
  }
}

export function askMissingExits(pass: Pass) {
  const { engine, run, previous, known } = pass;
  const { removedChats, leaving } = engine.state;
  const { meId } = engine.input;
  if (run.live) {
    for (const chat of previous.values()) {
      const isLost = chat.kind === 'group' && !known.has(chat.id) && !leaving.has(chat.id);
      if (isLost) void askExit(engine, run, chat, true);
    }
  }
  // This loop has to come second. It can meet the groups that were just lost, and `exitAsked` then
  // stops the repeated request. In the other order the silent request would win, and
  // `onRemovedFrom` would not be called.
  for (const chat of removedChats.values()) {
    if (!known.has(chat.id) && meId && !exitKnown(chat, meId))
      void askExit(engine, run, chat, false);
  }
}

export async function syncRemovedStores(pass: Pass) {
  const { engine, run, known } = pass;
  const store = engine.input.local;
  if (!store) return;
  for (const chat of engine.state.removedChats.values()) {
    if (known.has(chat.id)) continue;
    if (isDeviceKept(chat) && !run.removedPreviewLoaded.has(chat.id)) {
      try {
        const newest = await newestStored(store, chat.id);
        if (newest) setDevicePreview(engine.state, chat.id, newest);
        // Also noted if nothing was found, so that an empty history isn't looked up in every pass.
        // An error skips this line.
        run.removedPreviewLoaded.add(chat.id);
      } catch {
        // Looked up again by the next pass.
      }
    }
    await pruneIfDue(engine, run, store, chat);
  }
}

export async function expireRemovedPreviews(pass: Pass) {
  // Without a known server time nothing expires, rather than going by the device's clock.
  const now = pass.engine.input.api.serverNow();
  const next = now === null ? undefined : expireRemoved(pass.engine.state.removedChats, now);
  if (next) await setRemoved(pass.engine, next);
}
