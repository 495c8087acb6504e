/**
 * Whose turn it is to change the keys: one task after another, and a batch as one task that lasts
 * until it is flushed or discarded. What a batch changes is written only by `flush`.
 */
import { createSerial, type Serial } from '#/base/serial';
import { draftOver, type KeyDraft } from './keyDraft';
import type { E2EEOptions, KeyValues } from './types';

interface Batch {
  draft: KeyDraft;
  /** The batch holds its turn. */
  ready: Promise<void>;
  step: Serial;
  ended: Promise<void>;
  end(): void;
}

/**
 * By their store. After a wipe, or when an account is entered again, a new key manager starts while
 * the old one still works: sealing side by side, they would use a message key twice.
 */
const turnsOf = new WeakMap<KeyValues, Serial>();

function turnsOver(kv: KeyValues): Serial {
  const turns = turnsOf.get(kv) ?? createSerial();
  turnsOf.set(kv, turns);
  return turns;
}

export type KeyTurns = ReturnType<typeof createKeyTurns>;

export function createKeyTurns({ kv, lock }: Pick<E2EEOptions, 'kv' | 'lock'>) {
  const inTurn = turnsOver(kv);
  const serial: Serial = (task) => inTurn(() => (lock ? lock(async () => task()) : task()));
  let open: Batch | null = null;

  function startBatch(): Batch {
    if (open) return open;
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const ready = new Promise<void>((resolve, reject) => {
      serial(() => {
        resolve();
        return ended;
      }).catch(reject);
    });
    open = { draft: draftOver(kv), ready, step: createSerial(), ended, end };
    return open;
  }

  /** From here on, new openings belong to the next batch. */
  async function close(finish: (batch: Batch) => Promise<void> | void) {
    const batch = open;
    open = null;
    if (!batch) return;
    try {
      await batch.step(() => finish(batch));
    } finally {
      batch.end();
    }
  }

  return {
    serial,
    /** Never joins a batch: the changes of two callers must not be written or dropped together. */
    async begin() {
      while (open) await open.ended;
      await startBatch().ready;
    },
    /** Runs as the next step of the open batch, over its held-back changes. */
    inBatch<T>(work: (keys: KeyValues) => Promise<T>): Promise<T> {
      const { ready, step, draft } = startBatch();
      // Queued at once: a flush asked for next must find it.
      return step(async () => {
        await ready;
        return work(draft);
      });
    },
    flush: () => close((batch) => batch.draft.commit()),
    discard: () => close(() => {}),
  };
}
