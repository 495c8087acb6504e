/**
 * Sends the texts of the outbox. Each chat has at most one run, which sends the first text that waits
 * until none waits, so that no text overtakes an older one. A text that the server refused, or that is
 * left to the user's retry, holds up nothing. What resumes the texts also starts the files that wait.
 */
import { ApiError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { createSignal } from '#/base/signal';
import { isWaiting } from '#/base/wait';
import type { Outbox, OutboxEntry, SendOwner } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { sendRefusedText } from '#/model/chats/refusals';
import { deliver, hasResendsLeft, isWaitingEntry, StoppedError } from './deliver';
import { keepOwnCopy } from './ownCopy';
import { setSendStatus } from './ownRows';
import { postText, type SealedAhead, sealAhead } from './postMessage';

const ATTEMPTS = 5;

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

/** Each resolves to false if the text must be resent, and later ones have to wait. */
interface InFlight {
  /** The next text may be posted. */
  turn: Promise<boolean>;
  /** Its own copy is stored. */
  outcome: Promise<boolean>;
}

const waitingIn = (outbox: Outbox, chatId?: ChatId) =>
  outbox.entries().filter((entry) => {
    return isWaitingEntry(entry) && !entry.file && (!chatId || entry.chatId === chatId);
  });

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

/** The server will never take this text. */
function rejectRefused(error: unknown): never {
  const isRefused = error instanceof ApiError && (error.status === 400 || error.status === 413);
  throw isRefused ? new StoppedError(sendRefusedText(error), true) : error;
}

/** While its own copy is being stored, the next text can be posted already. */
function deliverText(run: Run, entry: OutboxEntry, previous?: InFlight): InFlight {
  const { engine, outbox, owner, chatId } = run;
  const { id } = entry;
  const accepted = createSignal();
  let sealedAhead = takeSealed(run, id);
  const onPosting = () => {
    run.isPosting = entry.resends === undefined;
    sealNext(run);
  };
  async function attempt() {
    const sealedPost = { sealedAhead, onPosting };
    // Only the first attempt uses it.
    sealedAhead = undefined;
    const answer = await postText(engine, entry, owner, sealedPost);
    // The next text waits for this too, so that a failing store never lacks more than two texts that
    // the server has accepted.
    const isInTurn = (await previous?.outcome) !== false;
    owner.check();
    if (!isInTurn) return undefined;
    accepted.fire();
    // Store before marking it as sent: nobody else can give this device the text of a sealed message.
    await keepOwnCopy(engine, chatId, answer, owner.check);
    owner.check();
    return answer.seq;
  }
  const outcome = deliver({
    engine,
    outbox,
    owner,
    chatId,
    id,
    signal: owner.signal,
    attempts: ATTEMPTS,
    attempt: () => attempt().catch(rejectRefused),
  });
  return { outcome, turn: Promise.race([accepted.fired.then(() => true), outcome]) };
}

/** Resolves when the last text is stored, or to undefined when a new one waits. */
function newTextOr(run: Run, last: InFlight) {
  const newText = createSignal();
  run.onNewText = newText.fire;
  return Promise.race([last.outcome, newText.fired.then(() => undefined)]);
}

/** Ends when no text waits any more, or when one must be resent later. */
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
      const current = entry && deliverText(run, entry, previous);
      const isDone = await (current?.turn ?? newTextOr(run, previous!));
      run.isPosting = false;
      if (isDone === false) {
        await previous?.outcome;
        showWaiting('failed');
        return;
      }
      if (isDone) previous = current;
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
        if (entry.state !== 'left' || !hasResendsLeft(engine, entry.resends)) continue;
        const resends = isAfterOutage ? 0 : (entry.resends ?? 0) + 1;
        outbox.mark(entry.id, { state: undefined, resends });
      }
      startDue();
    },
  };
}
