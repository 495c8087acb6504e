/**
 * Sends the texts of the outbox. Each chat has at most one run, which sends the first text that waits
 * until none waits, so that no text overtakes an older one. A text that the server refused, or that is
 * left to the user's retry, holds up nothing.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { createSignal } from '#/base/signal';
import { isWaiting, waitFor } from '#/base/wait';
import type { Outbox, OutboxEntry, SendOwner } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { type DeliveryOutcome, deliverText, isResendDue } from './deliverText';
import { setSendStatus } from './ownRows';
import { type SealedAhead, sealAhead } from './postMessage';

const RESENDS = 3;
const UNSTORED_WAIT_MS = 60_000;

/** One run of one chat. */
interface Run {
  readonly engine: Engine;
  readonly chatId: ChatId;
  readonly owner: SendOwner;
  readonly outbox: Outbox;
  /** The first post of a new text is on its way, so the next text can be sealed. */
  isPosting: boolean;
  ahead?: { id: MessageId; sealed?: SealedAhead };
  /** Ends the wait for another text. */
  onNewText?(): void;
}

type Delivered = Pick<Run, 'engine' | 'outbox' | 'owner' | 'chatId'>;

interface InFlight {
  /** Resolves once the next text may be posted, with "done" if the server has accepted this one. */
  turn: Promise<DeliveryOutcome>;
  outcome: Promise<DeliveryOutcome>;
}

/** It goes out by itself as soon as it can. */
export const isWaitingEntry = ({ state, rejected }: OutboxEntry) => !state && !rejected;

const waitingIn = (outbox: Outbox, chatId?: ChatId) =>
  outbox.entries().filter((entry) => {
    return isWaitingEntry(entry) && !entry.file && (!chatId || entry.chatId === chatId);
  });

/** While passes fail the limit doesn't apply, because the first successful pass resets the counts. */
const hasResendsLeft = ({ isSyncFailing }: Engine, { resends = 0 }: OutboxEntry) =>
  resends < RESENDS || isSyncFailing;

/** What becomes of an entry whose delivery has ended without success. */
function afterFailure({ engine }: Delivered, entry: OutboxEntry, outcome: DeliveryOutcome) {
  // However long the storage stays full, that doesn't use up the resends.
  if (outcome === 'unstored') return { resends: 0, pause: waitFor(UNSTORED_WAIT_MS) };
  if (outcome === 'stopped') return { state: 'stopped' } as const;
  if (outcome === 'failed' || !hasResendsLeft(engine, entry)) return { state: 'left' } as const;
  return { resends: (entry.resends ?? 0) + 1 };
}

export function recordOutcome(run: Delivered, id: MessageId, outcome: DeliveryOutcome) {
  const { engine, outbox, owner, chatId } = run;
  const entry = outbox.entries().find((one) => one.id === id);
  if (!entry || entry.rejected) return;
  outbox.mark(id, { state: undefined });
  if (!owner.valid() || outcome === 'done') return;
  outbox.mark(id, afterFailure(run, entry, outcome));
  setSendStatus(engine, chatId, [id], 'failed');
}

/**
 * Encrypts the next text while the one before it is on its way. Copies that are never posted use up
 * keys, and a receiver can skip only so many. So this is done for one text at a time, and not for
 * resends, which may fail again and again.
 */
function sealNext(run: Run) {
  const [next] = waitingIn(run.outbox, run.chatId);
  if (!run.isPosting || run.ahead || !next || next.resends !== undefined) return;
  run.ahead = { id: next.id, sealed: sealAhead(run.engine, next) };
}

function takeSealed(run: Run, id: MessageId) {
  const { ahead } = run;
  run.ahead = undefined;
  return ahead?.id === id ? ahead.sealed : undefined;
}

function deliver(run: Run, entry: OutboxEntry, previous?: InFlight): InFlight {
  const { engine, outbox, owner } = run;
  const accepted = createSignal();
  const sealedAhead = takeSealed(run, entry.id);
  outbox.mark(entry.id, { state: 'sending' });
  setSendStatus(engine, run.chatId, [entry.id], 'sending');
  const outcome = deliverText(engine, {
    entry,
    owner,
    outbox,
    sealedAhead,
    previous: previous?.outcome,
    onPosting() {
      run.isPosting = entry.resends === undefined;
      sealNext(run);
    },
    onAccepted: accepted.fire,
  }).then((result) => {
    recordOutcome(run, entry.id, result);
    return result;
  });
  return { outcome, turn: Promise.race([accepted.fired.then(() => 'done' as const), outcome]) };
}

/** Resolves when the last text is stored, or to undefined when a new one waits. */
function newTextOr(run: Run, last: InFlight) {
  const newText = createSignal();
  run.onNewText = newText.fire;
  return Promise.race([last.outcome, newText.fired.then(() => undefined)]);
}

/** Ends when no text waits any more, or when one could not reach the server. */
async function sendAll(run: Run, onEnd: () => void) {
  const { engine, outbox, owner, chatId } = run;
  const showWaiting = (status: 'sending' | 'failed') => {
    const ids = waitingIn(outbox, chatId).map(({ id }) => id);
    setSendStatus(engine, chatId, ids, status);
  };
  await outbox.load().catch(() => {
    // New texts go out anyway. What can't be read now follows later.
  });
  try {
    showWaiting('sending');
    let previous: InFlight | undefined;
    while (owner.valid()) {
      const [entry] = waitingIn(outbox, chatId);
      if (!entry && !previous) return;
      const current = entry && deliver(run, entry, previous);
      const outcome = await (current?.turn ?? newTextOr(run, previous!));
      run.isPosting = false;
      if (isResendDue(outcome)) {
        await previous?.outcome;
        showWaiting('failed');
        return;
      }
      if (outcome) previous = current;
    }
  } finally {
    // In the same turn as the last look at the outbox, so that no new text joins a run that is over.
    onEnd();
  }
}

export function createTextRuns(engine: Engine) {
  const runs = new Map<ChatId, { run: Run; ended: Promise<void> }>();

  function runningIn(chatId: ChatId) {
    const known = runs.get(chatId);
    const isCurrent = known?.run.owner.valid() && known.run.outbox === engine.queues.outbox;
    return isCurrent ? known : undefined;
  }

  /** Sends what waits in the chat. Resolves when the attempts have ended. */
  function start(chatId: ChatId, owner = engine.sendOwner()): Promise<void> {
    const running = runningIn(chatId);
    if (running) {
      sealNext(running.run);
      running.run.onNewText?.();
      return running.ended;
    }
    if (!owner.valid()) return Promise.resolve();
    const run: Run = { engine, chatId, owner, outbox: engine.queues.outbox, isPosting: false };
    const onEnd = () => {
      if (runs.get(chatId)?.run === run) runs.delete(chatId);
    };
    const ended = sendAll(run, onEnd);
    runs.set(chatId, { run, ended });
    return ended;
  }

  /** The chats whose first waiting text could go out now. */
  function dueChats(): ChatId[] {
    const { paused, knownChats } = engine.state;
    const first = new Map<ChatId, OutboxEntry>();
    for (const entry of waitingIn(engine.queues.outbox)) {
      if (!first.has(entry.chatId)) first.set(entry.chatId, entry);
    }
    const due = [...first.values()].filter(({ chatId, pause }) => {
      return !paused && knownChats.has(chatId) && !isWaiting(pause) && !runningIn(chatId);
    });
    return due.map(({ chatId }) => chatId);
  }

  function startDue() {
    for (const chatId of dueChats()) void start(chatId);
    engine.parts.files.startDue();
  }

  return {
    start,
    startDue,
    isDue: () => dueChats().length > 0 || engine.parts.files.isDue(),
    retryLeft(isAfterOutage: boolean) {
      const { outbox } = engine.queues;
      for (const entry of outbox.entries()) {
        if (isAfterOutage && entry.resends) outbox.mark(entry.id, { resends: 0 });
        if (entry.state !== 'left' || !hasResendsLeft(engine, entry)) continue;
        const resends = isAfterOutage ? 0 : (entry.resends ?? 0) + 1;
        outbox.mark(entry.id, { state: undefined, resends });
      }
      startDue();
    },
  };
}
