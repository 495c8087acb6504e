/**
 * Delivers the reaction outbox to the other members, chat by chat, oldest first. An entry is only
 * sent if no newer tap has replaced it. If it is refused for good, it is reverted on this device.
 */
import { ApiError, isUnanswered } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { isWaiting, longerWait, NO_WAIT, type Wait, waitFor } from '#/base/wait';
import { encodeControl } from '#/crypto/controls';
import { E2EEError } from '#/crypto/E2EEError';
import { NotSynced, noEncryption } from '#/engine/chatErrors';
import type { AccountWork, ReactionOutbox, ReactionOutboxEntry } from '#/engine/queues.types';
import { rememberControls } from '#/engine/sealed/handledControls';
import { sealAndSend } from '#/engine/sealed/sealAndSend';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation, KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { refusedForGood } from './reactionOutbox';
import { oneReactionSender } from './reactionSender';
import { storedAt, storeReaction } from './storedReactions';

const FIRST_WAIT_MS = 3000;
const LONGEST_WAIT_MS = 60_000;

/** Failures of one chat in a row. */
interface ReactionBackoff {
  failures: number;
  /** The server's Retry-After, which returning to the app doesn't shorten. */
  serverWait: Wait;
  wait: Wait;
}

/** Work that has a store and an outbox to deliver from. */
type DeliveryWork = AccountWork & { store: LocalStore; box: ReactionOutbox };

export const reactionFailedText = (error: unknown) =>
  t(
    error instanceof ApiError && error.status === 404
      ? 'shared.message.notOnServer'
      : 'shared.reaction.notSent',
  );

const changeOf = ({ msgId: id, seq, emoji }: ReactionOutboxEntry, on: boolean) => ({
  id,
  seq,
  emoji,
  on,
});

/** By chat; they last as long as the sign-in. */
const backoffs = new WeakMap<AbortSignal, Map<string, ReactionBackoff>>();
/** Chats whose entries are being delivered. */
const running = new WeakMap<AbortSignal, Set<string>>();

function backoffsOf({ account }: AccountWork) {
  const known = backoffs.get(account) ?? new Map<string, ReactionBackoff>();
  backoffs.set(account, known);
  return known;
}

const isHeld = ({ account }: AccountWork) => isWaiting(oneReactionSender(account).wait);
const isDue = (work: AccountWork, chatId: ChatId) =>
  !isHeld(work) && !isWaiting(backoffsOf(work).get(chatId)?.wait);

/** A try that got no answer needs no back-off, because the passes that repeat it have their own. */
function extendBackoff(chatId: ChatId, work: AccountWork, error: unknown) {
  const before = backoffsOf(work).get(chatId);
  const failures = (before?.failures ?? 0) + 1;
  const serverWait = longerWait(
    before?.serverWait ?? NO_WAIT,
    oneReactionSender(work.account).wait,
  );
  const ownMs = Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** (failures - 1));
  const ownWait = isUnanswered(error) ? NO_WAIT : waitFor(ownMs);
  backoffsOf(work).set(chatId, { failures, serverWait, wait: longerWait(serverWait, ownWait) });
}

async function post(
  engine: Engine,
  entry: ReactionOutboxEntry,
  chat: Conversation,
  work: DeliveryWork,
) {
  const { chatId, msgId, emoji, on, seq, id } = entry;
  if (engine.pins?.mayBeEncrypted(chat)) throw new NotSynced();
  if (!entry.sealed && !chat.e2ee) {
    await work.api.react(chatId, msgId, emoji, on, seq);
    return;
  }
  if (!work.enc) throw noEncryption();
  // Record the id before sending, so that the copy that comes back is never shown.
  engine.state.handledControlIds.add(id);
  await rememberControls(work.store, chatId, [id]);
  await sealAndSend({
    enc: work.enc,
    userIds: chat.members.map(({ userId }) => userId),
    text: encodeControl({ t: 'react', ...changeOf(entry, on) }),
    check: work.check,
    post: (copies) => work.api.sendSealed(chatId, id, copies, undefined, undefined, true),
  });
}

/** "replaced": a newer tap took the entry's place, or its message is gone. */
async function deliver(engine: Engine, entry: ReactionOutboxEntry, work: DeliveryWork) {
  const { store, box, me, check } = work;
  const { chatId, msgId, seq, id } = entry;
  const chat = engine.state.knownChats.get(chatId);
  if (!chat) throw new ApiError(404, 'not_found', 'that conversation is not available');
  let isQueued = false;
  const stillQueued = async () => {
    isQueued = (await box.list()).some((other) => other.id === id);
    return isQueued;
  };
  const wasRun = await oneReactionSender(work.account).send(work.signal, async () => {
    const change = changeOf(entry, entry.on);
    const changed = await storeReaction(store, chatId, change, me, check, stillQueued);
    if (!isQueued) return;
    const message = await storedAt(store, chatId, msgId, seq);
    check();
    if (!message || message.deleted) {
      isQueued = false;
      await box.drop(entry);
      return;
    }
    if (changed) engine.showStored(chatId, changed);
    await post(engine, entry, chat, work);
  });
  if (!wasRun) return 'held';
  return isQueued ? 'sent' : 'replaced';
}

async function revert(
  engine: Engine,
  entry: ReactionOutboxEntry,
  error: unknown,
  work: DeliveryWork,
) {
  const { store, box, me, check } = work;
  const { chatId, msgId, emoji, was } = entry;
  if (!(await box.drop(entry))) return;
  /** The user may have tapped again since. */
  const isLatest = async () =>
    !(await box.list()).some((other) => other.msgId === msgId && other.emoji === emoji);
  // The user is told either way; if the store fails, the reaction stays visible on this device.
  const restored: KeptMessage | undefined = await storeReaction(
    store,
    chatId,
    changeOf(entry, was),
    me,
    check,
    isLatest,
  ).catch(() => undefined);
  check();
  if (restored) engine.showStored(chatId, restored);
  if (error instanceof E2EEError) engine.input.onE2EEError?.(error, chatId);
  engine.notice(reactionFailedText(error));
  engine.kickPass(chatId);
}

/** False when the chat has nothing more to send now. */
async function sendNext(engine: Engine, chatId: ChatId, work: DeliveryWork): Promise<boolean> {
  const { store, box, enc } = work;
  const isReady = () => work.valid() && engine.state.knownChats.size > 0 && isDue(work, chatId);
  if (!isReady()) return false;
  const entry = (await box.list()).find((one) => one.chatId === chatId);
  if (!entry || !isReady()) return false;
  const chat = engine.state.knownChats.get(chatId);
  if (chat && (entry.sealed || chat.e2ee) && !enc) return false;
  const message = await storedAt(store, chatId, entry.msgId, entry.seq);
  if (!isReady()) return false;
  if (!message || message.deleted) {
    await box.drop(entry);
    return true;
  }
  try {
    const outcome = await deliver(engine, entry, work);
    if (outcome !== 'sent') return outcome === 'replaced';
    await box.done(entry);
    backoffsOf(work).delete(chatId);
    engine.kickPass(chatId);
    return true;
  } catch (error) {
    if (!work.valid()) return false;
    if (refusedForGood(error)) {
      await revert(engine, entry, error, work);
      return true;
    }
    extendBackoff(chatId, work, error);
    if (error instanceof NotSynced) engine.kickPass();
    return false;
  }
}

const canDeliver = (work: AccountWork): work is DeliveryWork =>
  work.store !== undefined && work.box !== undefined;

/** Starts the delivery of the chat's entries, unless it runs. */
export function flushReactions(engine: Engine, chatId: ChatId, work: AccountWork) {
  const chats = running.get(work.signal) ?? new Set<string>();
  running.set(work.signal, chats);
  if (!work.valid() || !canDeliver(work) || chats.has(chatId) || isHeld(work)) return;
  chats.add(chatId);
  const sendPending = async () => {
    while (await sendNext(engine, chatId, work));
  };
  // Deferred, so that the tap is shown before the delivery starts.
  Promise.resolve()
    .then(sendPending)
    .catch(() => {
      // The store failed. The entries stay in the outbox, and the next pass flushes it again.
    })
    .then(() => chats.delete(chatId));
}

export function createReactionDelivery(engine: Engine) {
  return {
    async flushAllReactions() {
      const work = engine.captureAccountWork();
      if (!work?.box || isHeld(work)) return;
      const entries = await work.box.list();
      if (!work.valid()) return;
      for (const chatId of new Set(entries.map((entry) => entry.chatId))) {
        if (isDue(work, chatId)) flushReactions(engine, chatId, work);
      }
    },
    retryNow() {
      const work = engine.captureAccountWork();
      if (!work) return;
      const known = backoffsOf(work);
      for (const [chatId, backoff] of known) {
        known.set(chatId, { ...backoff, wait: backoff.serverWait });
      }
    },
  };
}
