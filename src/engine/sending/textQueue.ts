/**
 * Keeps the texts of each chat in the order in which they were written: each is posted when the
 * server has accepted the one before, and older texts that still wait for an automatic resend go
 * first. A text that the server refused, or that is left to the user's retry, holds up nothing.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { createSignal, type Signal } from '#/base/signal';
import { waitFor } from '#/base/wait';
import type { SendOwner } from '#/engine/queues.types';
import type { Engine, UnsentMessage } from '#/engine/types';
import { type DeliveryOutcome, deliverText, isResendDue, type TextDelivery } from './deliverText';
import { setSendStatus } from './ownRows';
import { sealAhead } from './postMessage';

const RESENDS_PER_RUN = 3;
const UNSTORED_WAIT_MS = 60_000;

interface QueuedText extends TextDelivery {
  readonly isResend: boolean;
}

interface InFlight {
  text: QueuedText;
  /** Its first post has begun. */
  posting: Signal;
  /** Resolves once the next text may be posted, with "done" if the server has accepted this one. */
  turn: Promise<DeliveryOutcome>;
  outcome: Promise<DeliveryOutcome>;
}

interface Queue {
  readonly engine: Engine;
  /** By message id, in the order of delivery. */
  readonly inFlight: Map<MessageId, InFlight>;
  /** How often each message was resent automatically. */
  readonly resends: Map<MessageId, number>;
  /** Messages whose last delivery ended as "failed". */
  readonly failedIds: Set<MessageId>;
}

function runningOutcome({ inFlight }: Queue, id: MessageId, owner: SendOwner) {
  const running = inFlight.get(id);
  return running?.text.owner.signal === owner.signal ? running.outcome : undefined;
}

/** While passes fail the limit doesn't apply, because the first successful pass resets the counts. */
const hasResendsLeft = ({ engine, resends }: Queue, id: MessageId) =>
  (resends.get(id) ?? 0) < RESENDS_PER_RUN || engine.isSyncFailing;

function recordOutcome(queue: Queue, text: QueuedText, outcome: DeliveryOutcome) {
  const { engine, failedIds, resends } = queue;
  const { id, message } = text;
  if (!text.owner.valid()) return;
  // Restoring the outbox may have listed the message again while it was in flight.
  engine.state.unsentRetry.delete(id);
  if (outcome === 'done' || text.isCancelled) return;
  engine.state.unsentRetry.set(id, message);
  if (outcome === 'unreachable') engine.state.resendDue = true;
  else if (outcome === 'unstored') {
    // However long the storage stays full, that doesn't use up the resends.
    resends.delete(id);
    engine.state.resendBackoff = { failures: 0, wait: waitFor(UNSTORED_WAIT_MS) };
  } else failedIds.add(id);
  setSendStatus(engine, message.chatId, id, 'failed');
}

/**
 * Encrypts the text while the previous one is on its way. Copies that are never posted use up keys,
 * and a receiver can skip only so many. So this is done for one text at a time, and not for resends,
 * which may fail again and again.
 */
function sealDuringPost({ engine }: Queue, text: QueuedText, previous: InFlight) {
  if (text.isResend || previous.text.isResend) return;
  void previous.posting.fired.then(() => {
    if (text.owner.valid() && !text.isCancelled) text.sealedAhead = sealAhead(engine, text.message);
  });
}

async function deliverAfter(queue: Queue, text: QueuedText, previous?: InFlight) {
  const { engine, resends, inFlight } = queue;
  try {
    const before = await previous?.turn;
    // If the previous text still has to be resent, trying this one could only overtake it.
    const mustWait = isResendDue(before);
    if (text.isResend && !mustWait) resends.set(text.id, (resends.get(text.id) ?? 0) + 1);
    const outcome = mustWait ? before : await deliverText(engine, text);
    // Unsent texts are listed in the order of the chat.
    await previous?.outcome;
    recordOutcome(queue, text, outcome);
    return outcome;
  } finally {
    if (inFlight.get(text.id)?.text === text) inFlight.delete(text.id);
  }
}

type NewText = Pick<QueuedText, 'id' | 'message' | 'owner' | 'isResend'>;

function enqueue(queue: Queue, queued: NewText) {
  const { engine, inFlight, failedIds } = queue;
  const { id, message, owner } = queued;
  const previous = [...inFlight.values()].findLast(
    ({ text }) => text.message.chatId === message.chatId && text.owner.signal === owner.signal,
  );
  engine.state.unsentRetry.delete(id);
  failedIds.delete(id);
  const posting = createSignal();
  const accepted = createSignal();
  const text: QueuedText = {
    ...queued,
    outbox: engine.queues.outbox,
    isCancelled: false,
    previous: previous?.outcome,
    onPosting: posting.fire,
    onAccepted: accepted.fire,
  };
  if (previous) sealDuringPost(queue, text, previous);
  const outcome = deliverAfter(queue, text, previous);
  const turn = Promise.race([accepted.fired.then(() => 'done' as const), outcome]);
  inFlight.set(id, { text, posting, turn, outcome });
  return outcome;
}

function resend(queue: Queue, entries: [string, UnsentMessage][], owner: SendOwner) {
  return entries
    .filter(([id]) => hasResendsLeft(queue, id) && !runningOutcome(queue, id, owner))
    .map(([id, message]) => {
      setSendStatus(queue.engine, message.chatId, id, 'sending');
      return enqueue(queue, { id, message, owner, isResend: true });
    });
}

const unsentOf = ({ engine }: Queue, chatId: ChatId) =>
  [...engine.state.unsentRetry].filter(([, message]) => message.chatId === chatId);

function resendOlder(queue: Queue, chatId: ChatId, id: MessageId, owner: SendOwner) {
  const unsent = unsentOf(queue, chatId);
  const at = unsent.findIndex(([other]) => other === id);
  const older = at < 0 ? unsent : unsent.slice(0, at);
  const waiting = older.filter(([other]) => !queue.failedIds.has(other));
  resend(queue, waiting, owner);
}

export function createTextQueue(engine: Engine) {
  const queue: Queue = { engine, inFlight: new Map(), resends: new Map(), failedIds: new Set() };
  return {
    async startDelivery(id: MessageId, message: UnsentMessage, owner = engine.sendOwner()) {
      if (!owner.valid()) return;
      const running = runningOutcome(queue, id, owner);
      if (!running) resendOlder(queue, message.chatId, id, owner);
      await (running ?? enqueue(queue, { id, message, owner, isResend: false }));
    },
    /** Queues all unsent texts of the chat at once, so that none can overtake an older one. */
    async resendChat(chatId: ChatId, owner: SendOwner) {
      await Promise.all(resend(queue, unsentOf(queue, chatId), owner));
    },
    cancel(id: MessageId) {
      const running = queue.inFlight.get(id);
      if (running) running.text.isCancelled = true;
      engine.state.unsentRetry.delete(id);
      queue.failedIds.delete(id);
    },
    resetResendCounts: () => queue.resends.clear(),
    reset() {
      queue.resends.clear();
      queue.failedIds.clear();
    },
  };
}

export type TextQueue = ReturnType<typeof createTextQueue>;
