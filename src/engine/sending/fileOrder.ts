/** The files of an album upload side by side, but are posted in the order of the outbox. */
import { createListeners } from '#/base/listeners';
import { sleep } from '#/base/retry';
import { isWaiting } from '#/base/wait';
import type { FileEntry } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { fileEntries } from './fileEntries';

const LOOK_AGAIN_MS = 60_000;

/** Left to the user, or only its own copy could not be stored. */
const isPassed = ({ state, rejected, pause }: FileEntry) =>
  state === 'left' || state === 'stopped' || rejected || isWaiting(pause);

/** The first file that must be posted before this one. */
function fileBefore(engine: Engine, { id, chatId, file: { batch } }: FileEntry) {
  if (batch === undefined) return undefined;
  const album = fileEntries(engine).filter(
    (entry) => entry.chatId === chatId && entry.file.batch === batch,
  );
  const first = album.find((entry) => entry.id === id || !isPassed(entry));
  return first?.id === id ? undefined : first;
}

export interface FileOrder {
  /** Waits while earlier files are on their way. Resolves to false if one must be resent first. */
  untilTurn(entry: FileEntry, signal: AbortSignal): Promise<boolean>;
  /** The delivery of a file has ended. */
  onEnd(): void;
}

export function createFileOrder(engine: Engine): FileOrder {
  const ends = createListeners();
  return {
    async untilTurn(entry, signal) {
      for (;;) {
        const before = fileBefore(engine, entry);
        if (before?.state !== 'sending') return !before;
        await sleep(LOOK_AGAIN_MS, signal, ends);
      }
    },
    onEnd: ends.notify,
  };
}
