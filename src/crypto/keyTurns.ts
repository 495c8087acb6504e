/**
 * Serialises changes to the keys. Tasks run one at a time, and a batch counts as one task until it
 * is flushed or discarded. Only `flush` writes a batch's changes.
 */
import { createScreenTurns, type GiveWay } from '#/base/screenTurns';
import { createSerial, type Serial } from '#/base/serial';
import { draftOver, type KeyDraft } from './keyDraft';
import type { E2EEOptions, KeyValues } from './types';

interface Batch {
  draft: KeyDraft;
  /** Resolves once the batch has reached the front of the queue. */
  ready: Promise<void>;
  step: Serial;
  giveWay: GiveWay;
  ended: Promise<void>;
  end(): void;
}

/**
 * One queue per store. After a wipe or a new sign-in, a new key manager can start while the old one
 * is still working. If both encrypted at once, they would use a message key twice.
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
    const giveWay = createScreenTurns();
    open = { draft: draftOver(kv), ready, step: createSerial(), giveWay, ended, end };
    return open;
  }

  /** Messages that are decrypted after this call belong to the next batch. */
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
    /**
     * Always starts a new batch, because the changes of two callers must not be committed or
     * dropped together.
     */
    async begin() {
      while (open) await open.ended;
      await startBatch().ready;
    },
    /** Runs as the next step of the open batch, and sees its buffered changes. */
    inBatch<T>(work: (keys: KeyValues, giveWay: GiveWay) => Promise<T>): Promise<T> {
      const { ready, step, draft, giveWay } = startBatch();
      // Queue the step synchronously, so that a flush requested right after this call waits for it.
      return step(async () => {
        await ready;
        return work(draft, giveWay);
      });
    },
    async flush(write?: KeyValues['write']) {
      if (write && !open) throw new Error('e2ee: the keys were wiped during this batch');
      await close((batch) => batch.draft.commit(write));
    },
    discard: () => close(() => {}),
  };
}
