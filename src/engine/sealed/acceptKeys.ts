/**
 * Trusts changed keys that the user has accepted, and opens the messages that these had locked. The
 * key table lists the accepted devices until that is done and their attachments are stored: after a
 * failure or a restart, the sync passes go on with it.
 */
import { abortError, isAbortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { perOwner } from '#/base/perOwner';
import { backoff, rateLimitMs, sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import { isWaiting, waitFor } from '#/base/wait';
import {
  type AcceptedDevice,
  acceptedDevices,
  forgetAccepted,
  hasAccepted,
  sameDevice,
} from '#/crypto/peers';
import { MAX_STORED_SKIPPED } from '#/crypto/ratchet';
import { keysBefore } from '#/crypto/Session';
import type { ChangedKey, Check } from '#/crypto/types';
import { noEncryption } from '#/engine/chatErrors';
import { newestStored } from '#/engine/device/goneHere';
import { NotKeptError } from '#/engine/device/mediaKeeper';
import { nextPart } from '#/engine/device/pulledChat';
import { setDevicePreview } from '#/engine/engineState';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import { markUnopened, reportableRow } from '#/store/unopenedMessages';
import {
  type FoundControl,
  keepFiles,
  keysStillChanged,
  type Reopening,
  readSent,
  reopenLocked,
  type SentRows,
  storeReasons,
} from './reopenLocked';

const RETRY_MAX_MS = 30 * 60_000;
/** The first retry follows after about half a minute. */
const FIRST_RETRY = 5;

/** A key must not be replaced while messages are being opened with it. */
const turnsOf = perOwner(createSerial);
/** Attachments can take long, so they load outside those turns, but none of them twice. */
const fileTurnsOf = perOwner(createSerial);
/** The attempts whose texts are open and whose attachments are not all stored. */
const loadingOf = perOwner(() => new Set<Attempt>());

interface Attempt extends Reopening {
  devices: readonly AcceptedDevice[];
  work: AccountWork;
}

type Choice = (device: AcceptedDevice) => boolean;

const isLoading = (engine: Engine, device: AcceptedDevice) =>
  [...loadingOf(engine)].some(({ devices }) => hasAccepted(devices, device));

/** The work is cancelled if the account or the key manager changes. */
const checkOf =
  (engine: Engine, work: AccountWork): Check =>
  () => {
    work.check();
    if (engine.input.e2ee !== work.enc) throw abortError('key manager replaced');
  };

/** Undefined if there is nothing left to open. */
async function startAttempt(
  engine: Engine,
  work: AccountWork,
  isWanted: Choice,
): Promise<Attempt | undefined> {
  const { enc, store } = work;
  if (!enc || !store) return undefined;
  const check = checkOf(engine, work);
  const devices = (await acceptedDevices(store.kv)).filter(isWanted);
  check();
  return devices.length > 0 ? { work, enc, store, devices, check } : undefined;
}

async function applyControls(
  { state }: Engine,
  chatId: ChatId,
  controls: readonly FoundControl[],
  { store, work, check }: Attempt,
) {
  for (const [row, control] of controls) {
    state.handledControlIds.add(row.id);
    if (control.t !== 'unopened') continue;
    await markUnopened(store, chatId, work.me, row.senderId, control.ids, check);
  }
}

/**
 * The stored chats in which these devices may have written: those with their users first, then the
 * groups that these may have left.
 */
async function chatsToRead({ state }: Engine, { store, devices }: Attempt): Promise<ChatId[][]> {
  const userIds = new Set(devices.map(({ userId }) => userId));
  const theirs: ChatId[] = [];
  const others: ChatId[] = [];
  for (const id of await store.chatIds()) {
    const chat = state.knownChats.get(id) ?? state.restoredChats.get(id);
    if (chat && !chat.e2ee) continue;
    if (chat?.members.some((one) => userIds.has(one.userId))) theirs.push(id);
    else if (chat?.kind !== 'direct') others.push(id);
  }
  return [theirs, others];
}

/** The others are sealed for another key, or were opened before. */
const mayOpenLater = ({ sealedErr }: KeptMessage) =>
  sealedErr === 'undecryptable' || sealedErr === 'no_session';

/**
 * Opens over all chats in the order of sending, because a device uses one sequence of keys for them,
 * and only a limited number of keys may be skipped. Tries the rest again as long as others open.
 */
async function reopenInOrder(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  for (let hasOpened = true; hasOpened; ) {
    hasOpened = false;
    const round = sent.map((chat) => ({ ...chat, rows: chat.locked.splice(0) }));
    for (let part = nextPart(round); part.size > 0; part = nextPart(round)) {
      for (const [{ chatId, rows, locked, failed, files }, count] of part) {
        const tried = await reopenLocked(chatId, rows.splice(0, count), attempt, (controls) =>
          applyControls(engine, chatId, controls, attempt),
        );
        locked.push(...tried.filter(mayOpenLater));
        failed.push(...tried.filter((row) => !row.secure && !mayOpenLater(row)));
        const opened = tried.filter((row) => row.secure);
        files.push(...opened.filter((row) => row.media));
        engine.unopened.drop(
          chatId,
          opened.map(({ id }) => id),
        );
        hasOpened ||= opened.length > 0;
      }
    }
  }
}

async function showNewest(engine: Engine, chatId: ChatId, { store, check }: Attempt) {
  const newest = await newestStored(store, chatId);
  check();
  setDevicePreview(engine.state, chatId, newest);
  engine.state.outdated.rowsChanged();
}

/** Opened before the other groups have been read, these could drop the keys of texts there. */
const mustWait = (sent: readonly SentRows[]) =>
  sent.some(({ locked }) => locked.some((row) => keysBefore(row.sealed!) > MAX_STORED_SKIPPED));

/** Reads what these devices have sent to the chats since the last call with the same `readTo`. */
async function readChats(
  chatIds: readonly ChatId[],
  readTo: Map<ChatId, number>,
  attempt: Attempt,
): Promise<SentRows[]> {
  const sent: SentRows[] = [];
  for (const id of chatIds) {
    const since = readTo.get(id) ?? 0;
    const newest = await attempt.store.maxSeq(id);
    readTo.set(id, newest);
    const rows = newest > since ? await readSent(id, attempt, since) : undefined;
    if (rows) sent.push(rows);
  }
  return sent;
}

async function openAndShow(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  await reopenInOrder(engine, sent, attempt);
  for (const { chatId } of sent) await showNewest(engine, chatId, attempt);
  engine.kickPass();
}

async function reopenTexts(engine: Engine, attempt: Attempt): Promise<SentRows[]> {
  const sent: SentRows[] = [];
  const readTo = new Map<ChatId, number>();
  const [theirs = [], others = []] = await chatsToRead(engine, attempt);
  for (const chatIds of [theirs, others]) {
    sent.push(...(await readChats(chatIds, readTo, attempt)));
    if (chatIds === others || !mustWait(sent)) await openAndShow(engine, sent, attempt);
  }
  // Texts that have arrived meanwhile were too many keys ahead to open at once.
  const arrived = await readChats([...theirs, ...others], readTo, attempt);
  if (arrived.length > 0) await openAndShow(engine, arrived, attempt);
  return [...sent, ...arrived];
}

/** Resolves when no texts are being opened. Before that, nobody knows which ones stay locked. */
export const reopeningEnded = (engine: Engine): Promise<void> => turnsOf(engine)(async () => {});

/** Only now that all have been tried, the senders are told what stays locked. */
async function reportLocked(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  const { enc, devices, work, check } = attempt;
  const left = sent.filter(({ locked, failed }) => locked.length + failed.length > 0);
  if (left.length === 0) return;
  const userIds = devices.map(({ userId }) => userId);
  const waiting = await keysStillChanged(enc, userIds, check, work.signal);
  for (const { chatId, locked, failed } of left) {
    const rows = await storeReasons(chatId, [...locked, ...failed], waiting, attempt);
    check();
    for (const row of rows) {
      if (!reportableRow(row, work.me)) continue;
      const device = { userId: row.senderId, deviceId: row.fromDevice! };
      engine.unopened.note(chatId, row.id, device);
    }
    await showNewest(engine, chatId, attempt);
  }
  engine.kickPass();
}

/**
 * What can follow once the texts are open. Never rejects, and tries until it is done. If the work is
 * cancelled, the devices stay listed, and a later pass goes on with what is missing.
 */
async function finish(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  const { store, devices, work, check } = attempt;
  const download = (id: string) => work.api.mediaRaw(id, work.signal);
  const loading = loadingOf(engine).add(attempt);
  for (let failures = 0; loading.has(attempt); failures++) {
    try {
      await reportLocked(engine, sent, attempt);
      await fileTurnsOf(engine)(() => keepFiles(sent, attempt, download));
      await turnsOf(engine)(() => forgetAccepted(store.kv, devices, check));
      loading.delete(attempt);
    } catch (error) {
      // A file for which there is no room would be downloaded again with every try.
      const isFull = error instanceof NotKeptError;
      const backoffMs = isFull ? RETRY_MAX_MS : backoff(FIRST_RETRY + failures, RETRY_MAX_MS);
      const waitMs = Math.max(rateLimitMs(error), backoffMs);
      if (isAbortError(error)) loading.delete(attempt);
      else await sleep(waitMs, work.signal).catch(() => loading.delete(attempt));
    }
  }
}

/** Resolves, once the texts are open, to whether there was anything to open. */
async function reopenAll(engine: Engine, work: AccountWork, isWanted: Choice): Promise<boolean> {
  const attempt = await startAttempt(engine, work, isWanted);
  if (!attempt) return false;
  const sent = await reopenTexts(engine, attempt);
  void finish(engine, sent, attempt);
  return true;
}

/** Every pass calls this. Resolves to whether it has opened messages. */
export async function resumeReopening(engine: Engine): Promise<boolean> {
  const { state } = engine;
  const work = engine.captureAccountWork();
  if (!work || isWaiting(state.reopenBackoff?.wait)) return false;
  // Set before the try, so that the passes that run meanwhile don't start another one.
  const failures = (state.reopenBackoff?.failures ?? 0) + 1;
  const wait = waitFor(Math.min(RETRY_MAX_MS, 1000 * 2 ** failures));
  state.reopenBackoff = { failures, wait };
  const isReopened = await turnsOf(engine)(() =>
    reopenAll(engine, work, (device) => !isLoading(engine, device)),
  );
  state.reopenBackoff = undefined;
  return isReopened;
}

export async function acceptKeys(engine: Engine, keys: ChangedKey[]): Promise<void> {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('key acceptance cancelled');
  if (!work.enc) throw noEncryption();
  const check = checkOf(engine, work);
  const accepted = keys.map((key) => ({ ...key }));
  const isAccepted: Choice = (device) => accepted.some((key) => sameDevice(key, device));
  await turnsOf(engine)(async () => {
    check();
    // Messages under the key that a device had until now can't be opened any more after this.
    const unfinished = await startAttempt(engine, work, isAccepted);
    if (unfinished) await reopenTexts(engine, unfinished);
    await work.enc!.acceptKeys(accepted, check);
    check();
    await reopenAll(engine, work, isAccepted).catch((error) => {
      // The keys are accepted all the same, and the next pass goes on with the messages.
      if (isAbortError(error)) throw error;
    });
  });
  check();
  if (work.store) engine.kickPass();
}
