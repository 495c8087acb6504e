/**
 * Files upload side by side, but some are posted in the order of the outbox: those of an album, and a
 * chat's voice messages and single photos, each kind for itself.
 */
import { createListeners } from '#/base/listeners';
import { sleep } from '#/base/retry';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { FileEntry } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { fileEntries } from './fileEntries';
import { fileContent } from './fileJobs';

/** What a file needs on a slow line. */
const LEAST_MS = 30_000;
const BYTES_PER_MS = 10;

const LOOK_AGAIN_MS = 1000;
/** Timers that are this late show that the phone has slept, or that the user was in another app. */
const ASLEEP_MS = 5000;

/** Others don't wait for it: it is left to the user, too late, or the storage is full. */
const isPassed = ({ state, rejected, pause, isLate }: FileEntry) =>
  state === 'left' || state === 'stopped' || rejected || isLate || isWaiting(pause);

/** Files with the same key are posted in their order. */
function orderKey({ text, file }: FileEntry) {
  const { kind } = fileContent(file, text);
  return file.batch ?? (kind === 'audio' || kind === 'image' ? kind : undefined);
}

/** The first file that must be posted before this one. */
function fileBefore(engine: Engine, entry: FileEntry) {
  const { id, chatId } = entry;
  const key = orderKey(entry);
  if (key === undefined) return undefined;
  const first = fileEntries(engine).find((other) => {
    if (other.chatId !== chatId || orderKey(other) !== key) return false;
    return other.id === id || !isPassed(other);
  });
  return first?.id === id ? undefined : first;
}

/** Seen by a pass. The answer to its post may take longer, or be lost. */
const hasArrived = ({ state }: Engine, { id, chatId }: FileEntry) =>
  state.knownChats.get(chatId)?.last?.id === id;

export interface FileOrder {
  /**
   * Waits while earlier files are on their way, but no longer for each than it needs on a slow line.
   * Resolves to false if one must be resent first.
   */
  untilTurn(entry: FileEntry, signal: AbortSignal): Promise<boolean>;
  /** The delivery of a file has ended. */
  onEnd(): void;
}

export function createFileOrder(engine: Engine): FileOrder {
  const changes = createListeners();
  return {
    async untilTurn(entry, signal) {
      let awaited: FileEntry | undefined;
      let patience = NO_WAIT;
      for (;;) {
        const before = fileBefore(engine, entry);
        if (before?.state !== 'sending') return !before;
        if (before.id !== awaited?.id) {
          awaited = before;
          patience = waitFor(LEAST_MS + before.file.size / BYTES_PER_MS);
        }
        if (isWaiting(patience) && !hasArrived(engine, before)) {
          const awake = waitFor(ASLEEP_MS);
          await sleep(LOOK_AGAIN_MS, signal, changes);
          // The upload was interrupted, and needs its whole time again.
          if (!isWaiting(awake)) awaited = undefined;
        } else {
          engine.queues.outbox.mark(before.id, { isLate: true });
          changes.notify();
        }
      }
    },
    onEnd: changes.notify,
  };
}
