/**
 * Text messages on their way out: shown at once, kept in the outbox until the server has them, and
 * posted under the same id through every attempt, so that the server recognises a repeat. In each
 * chat they go out one after the other: others read them in the order in which they were written.
 */
import { ApiError } from '#/base/errors';
import { newMessageId } from '#/base/ids';
import { deliveryRetryDelay, sleep } from '#/base/retry';
import { E2EEError } from '#/crypto/E2EEError';
import { decodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import { NotSyncedError, noEncryption, notSynced, storeFailed } from '#/engine/chatErrors';
import type { Outbox, OutboxItem, SendOwner } from '#/engine/queues.types';
import { followSent, inOrder, placeAfter, withMessage, withMessages } from '#/engine/rows';
import { sealAndSend } from '#/engine/sealed/sealAndSend';
import type { Engine, TextSending, UnsentMessage } from '#/engine/types';
import { t } from '#/i18n/t';
import { splitPreview } from '#/model/bodies/linkPreview';
import { decodePoll } from '#/model/bodies/pollBody';
import { shareFields } from '#/model/bodies/shareBody';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { sendRefusedText } from '#/model/chats/refusals';
import { hhmm, todayLabel } from '#/model/messages/dayLabels';
import type { Conversation, KeptMessage, MessageRow } from '#/model/records';
import { mentionable, mentionedIds } from '#/model/text/mentions';
import { keepOwnCopy } from './ownCopy';

const ATTEMPTS = 5;
const LONGEST_WAIT_MS = 15 * 60_000;
const RESENDS_PER_RUN = 3;
const RESEND_BACKOFF_MAX_MS = 60_000;

type Message = Omit<UnsentMessage, 'chatId'>;

/** Settled: sent, refused, or no longer this account's business. */
type Ending = 'settled' | 'failed' | 'unreachable';

interface Delivery {
  chatId: string;
  account: AbortSignal;
  work: Promise<Ending>;
  /** The user has removed the message: it is not posted any more. */
  isGivenUp?: boolean;
}

const isRefused = (error: unknown) =>
  error instanceof ApiError && (error.status === 400 || error.status === 413);

/** The chat was encrypted a moment ago, and we have not heard: the next try seals. */
const isTooPlain = (error: unknown) => error instanceof ApiError && error.code === 'e2ee_required';

function ownRow(id: string, message: Message, tooLong: boolean): MessageRow {
  const { text, preview } = splitPreview(message.text);
  return {
    id,
    from: 'me',
    ...shareFields(message.text),
    text,
    ...(preview && { linkPreview: preview }),
    day: todayLabel(),
    time: hhmm(new Date()),
    status: tooLong ? 'failed' : 'sending',
    ...(tooLong && { rejected: true }),
    ...(message.replyTo && { replyTo: message.replyTo }),
    ...(message.forwarded && { forwarded: true }),
    isNew: true,
  };
}

export function mentionsIn(chat: Conversation, text: string, meId: string, forwarded?: boolean) {
  if (chat.kind !== 'group' || forwarded) return undefined;
  return mentionedIds(splitPreview(text).text, mentionable(chat.members, meId));
}

/** The own copy of a file that was posted by an earlier start of the app. */
async function uploadedFile(body: string, { api }: SendOwner) {
  const file = decodeFilePayload(body);
  const bytes = file && (await api.mediaRaw(file.id).catch(() => undefined));
  return bytes ? { mime: file.mime, bytes: openFile(bytes, file.key) } : undefined;
}

export function createTextSending(engine: Engine): TextSending {
  /** By message id, in the order of sending. */
  const inFlight = new Map<string, Delivery>();
  /** By message id: the server wants nothing of it before. */
  const holds = new Map<string, number>();
  const resends = new Map<string, number>();
  let resending: object | undefined;

  const lastSeqOf = (chatId: string) =>
    engine.state.knownChats.get(chatId)?.lastSeq ?? engine.state.restoredLastSeq.get(chatId);

  function showOwn(chatId: string, row: MessageRow) {
    engine.changeChat(chatId, (chat) => {
      const others = chat.messages.filter(({ id }) => id !== row.id);
      const placed = { ...row, afterSeq: placeAfter(others, lastSeqOf(chatId)) };
      const messages = inOrder([...others, placed]);
      return { ...chat, messages, activity: Date.now(), listTime: row.time };
    });
  }

  const setSendStatus: TextSending['setSendStatus'] = (chatId, id, status, rejected) =>
    engine.changeMessage(chatId, id, (row) => {
      if (status === 'failed' && row.seq !== undefined) return row;
      const { rejected: _, ...rest } = row;
      return rejected ? { ...rest, status, rejected } : { ...rest, status };
    });

  const markSent: TextSending['markSent'] = (chatId, id, seq) =>
    engine.changeChat(chatId, (chat) => {
      const followed = followSent(chat.messages, (row) => (row.id === id ? seq : undefined));
      const sent = withMessage(withMessages(chat, followed), id, ({ rejected: _, ...row }) => ({
        ...row,
        status: row.status === 'read' ? 'read' : 'sent',
        justSent: true,
        seq: seq ?? row.seq,
      }));
      return withMessages(sent, inOrder(sent.messages));
    });

  async function waitHeld(owner: SendOwner, id: string, signal = owner.signal): Promise<boolean> {
    const wait = (holds.get(id) ?? 0) - Date.now();
    if (wait > LONGEST_WAIT_MS) return false;
    if (wait > 0) await sleep(wait, signal);
    owner.check();
    holds.delete(id);
    return true;
  }

  function retryDelay(error: unknown, attempt: number, id: string): number | undefined {
    if (error instanceof ApiError && error.status === 429) {
      holds.set(id, Date.now() + (error.retryAfter ?? 5) * 1000);
    }
    return deliveryRetryDelay(error, attempt, LONGEST_WAIT_MS);
  }

  const sendSealedMessage: TextSending['sendSealedMessage'] = async (
    chat,
    id,
    body,
    owner,
    { replyTo, forwarded, mediaId },
  ) => {
    owner.check();
    const enc = engine.input.e2ee;
    if (!enc) throw noEncryption();
    const isPlainText = !forwarded && !mediaId && chat.kind !== 'channel';
    const poll = isPlainText ? decodePoll(body) : undefined;
    const summary = poll && { options: poll.options.length, multiple: poll.multiple };
    try {
      return await sealAndSend({
        enc,
        userIds: chat.members.map(({ userId }) => userId),
        text: body,
        check: owner.check,
        post: (copies) =>
          owner.api.sendSealed(chat.id, id, copies, replyTo, mediaId, false, forwarded, summary),
      });
    } catch (error) {
      if (error instanceof NotSyncedError) engine.kickPass();
      return storeFailed(error);
    }
  };

  async function post(chat: Conversation, id: string, message: Message, owner: SendOwner) {
    const { text, replyTo, forwarded, mediaId } = message;
    if (chat.e2ee) {
      const options = { replyTo, forwarded, mediaId };
      const answer = await sendSealedMessage(chat, id, text, owner, options);
      // A repeat may find that the message was deleted since.
      return answer.deleted ? answer : { ...answer, body: text, secure: true };
    }
    const mentions = mentionsIn(chat, text, engine.input.meId!, forwarded);
    return owner.api.send(chat.id, id, text, replyTo, undefined, forwarded, mentions);
  }

  async function attempt(
    chatId: string,
    id: string,
    message: Message,
    owner: SendOwner,
    outbox?: Outbox,
  ) {
    const chat = engine.state.knownChats.get(chatId);
    if (!chat) throw notSynced();
    const answer: KeptMessage = await post(chat, id, message, owner).catch((error) => {
      if (!isTooPlain(error)) throw error;
      engine.kickPass();
      throw notSynced();
    });
    owner.check();
    // Kept before it counts as sent: of a sealed message nobody else has the text for us.
    const readMedia = message.mediaId ? () => uploadedFile(message.text, owner) : undefined;
    await keepOwnCopy(engine, chatId, answer, owner.check, readMedia);
    owner.check();
    markSent(chatId, id, answer.seq);
    await outbox?.remove(id).catch(() => {});
    engine.kickPass();
  }

  async function refuse(chatId: string, id: string, error: unknown, outbox?: Outbox) {
    setSendStatus(chatId, id, 'failed', true);
    engine.notice(sendRefusedText(error));
    await outbox?.reject(id).catch(() => {});
  }

  async function deliver(
    chatId: string,
    id: string,
    message: Message,
    owner: SendOwner,
    outbox?: Outbox,
  ): Promise<Ending> {
    for (let n = 0; n < ATTEMPTS; n++) {
      try {
        if (!(await waitHeld(owner, id))) return 'failed';
        if (inFlight.get(id)?.isGivenUp) return 'settled';
        await attempt(chatId, id, message, owner, outbox);
        return 'settled';
      } catch (error) {
        if (!owner.valid()) return 'settled';
        if (error instanceof E2EEError) engine.input.onE2EEError?.(error, chatId);
        if (isRefused(error)) {
          await refuse(chatId, id, error, outbox);
          return 'settled';
        }
        const delay = retryDelay(error, n, id);
        if (delay === undefined) return 'failed';
        if (n === ATTEMPTS - 1) break;
        await sleep(delay, owner.signal).catch(() => {});
        if (!owner.valid()) return 'settled';
      }
    }
    return 'unreachable';
  }

  async function deliverText(
    chatId: string,
    id: string,
    message: Message,
    owner: SendOwner,
    before?: Promise<Ending>,
  ): Promise<Ending> {
    if (!owner.valid()) return 'settled';
    const { outbox } = engine.queues;
    engine.state.unsentRetry.delete(id);
    // What stands before it has just met no server: this one would only overtake it.
    const isVain = (await before?.catch(() => 'failed')) === 'unreachable';
    const ending = isVain ? 'unreachable' : await deliver(chatId, id, message, owner, outbox);
    const isOver = ending === 'settled' || inFlight.get(id)?.isGivenUp || !owner.valid();
    if (isOver) return ending;
    engine.state.unsentRetry.set(id, { chatId, ...message });
    if (ending === 'unreachable') engine.state.resendDue = true;
    setSendStatus(chatId, id, 'failed');
    return ending;
  }

  const lastInFlight = (chatId: string, account: AbortSignal) =>
    [...inFlight.values()].findLast((one) => one.chatId === chatId && one.account === account);

  const startDelivery: TextSending['startDelivery'] = async (
    chatId,
    id,
    message,
    owner = engine.sendOwner(),
  ) => {
    if (!owner.valid()) return;
    const account = owner.signal;
    const running = inFlight.get(id);
    if (running?.account === account) {
      await running.work;
      return;
    }
    const before = lastInFlight(chatId, account)?.work;
    const work = Promise.resolve()
      .then(() => deliverText(chatId, id, message, owner, before))
      .finally(() => {
        if (inFlight.get(id) === entry) inFlight.delete(id);
      });
    const entry: Delivery = { chatId, account, work };
    inFlight.set(id, entry);
    await work;
  };

  async function writeDown(entry: OutboxItem): Promise<boolean> {
    try {
      await engine.queues.outbox?.add(entry);
      return true;
    } catch {
      return false;
    }
  }

  const send: TextSending['send'] = async (chatId, text, replyTo, options = {}, handedOff) => {
    const owner = handedOff ?? engine.sendOwner();
    if (!owner.valid()) return;
    const { id = newMessageId(), forwarded } = options;
    const message: Message = { text, ...(replyTo && { replyTo }), ...(forwarded && { forwarded }) };
    const tooLong = bodyTooLong(text);
    if (tooLong) engine.notice(t('shared.message.tooLong', { max: MAX_BODY }));
    const afterSeq = lastSeqOf(chatId);
    showOwn(chatId, ownRow(id, message, tooLong));
    const createdAt = new Date().toISOString();
    const rejected = tooLong ? true : undefined;
    const entry = { chatId, id, ...message, afterSeq, createdAt, rejected };
    // Before the first attempt: what was written survives whatever happens during it.
    const isWritten = handedOff !== undefined || (await writeDown(entry));
    if (!tooLong) await startDelivery(chatId, id, message, owner);
    // By now the store may work again.
    if (!isWritten && engine.state.unsentRetry.has(id)) await writeDown(entry);
  };

  const giveUp: TextSending['giveUp'] = (id) => {
    const delivery = inFlight.get(id);
    if (delivery) delivery.isGivenUp = true;
    engine.state.unsentRetry.delete(id);
  };

  function resendLater(failures: number) {
    const n = Math.min(failures + 1, 6);
    const wait = Math.min(RESEND_BACKOFF_MAX_MS, 1000 * 2 ** n);
    engine.state.resendBackoff = { failures: n, until: Date.now() + wait };
  }

  async function resendUnsent(): Promise<void> {
    const { state } = engine;
    const { outbox } = engine.queues;
    const isHeld = (state.resendBackoff?.until ?? 0) > Date.now();
    if (resending || state.paused || isHeld) return;
    state.resendDue = false;
    if (state.unsentRetry.size === 0 || !outbox) return;
    const owner = engine.sendOwner();
    if (!owner.valid()) return;
    const token = {};
    resending = token;
    const isAlive = () =>
      owner.valid() && resending === token && engine.queues.outbox === outbox && !state.paused;
    try {
      const items = await outbox.list().catch(() => undefined);
      if (!isAlive()) return;
      if (!items) {
        resendLater(state.resendBackoff?.failures ?? 0);
        return;
      }
      state.resendBackoff = undefined;
      const waiting = new Set(items.filter((item) => !item.rejected).map(({ id }) => id));
      for (const [id, { chatId, ...message }] of [...state.unsentRetry]) {
        if (!isAlive()) return;
        if (!waiting.has(id)) state.unsentRetry.delete(id);
        const count = resends.get(id) ?? 0;
        const isRunning = inFlight.get(id)?.account === owner.signal;
        if (!waiting.has(id) || isRunning || count >= RESENDS_PER_RUN) continue;
        resends.set(id, count + 1);
        setSendStatus(chatId, id, 'sending');
        await startDelivery(chatId, id, message, owner);
      }
    } finally {
      if (resending === token) resending = undefined;
    }
  }

  return {
    send,
    startDelivery,
    resendUnsent,
    keepOwnCopy: (chatId, message, check, readMedia) =>
      keepOwnCopy(engine, chatId, message, check, readMedia),
    sendSealedMessage,
    setSendStatus,
    markSent,
    lastSeqOf,
    showOwn,
    waitHeld,
    retryDelay,
    dropHold: (id) => void holds.delete(id),
    giveUp,
    forgetTries: () => resends.clear(),
    reset() {
      holds.clear();
      resends.clear();
      resending = undefined;
    },
  };
}
