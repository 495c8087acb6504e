/**
 * Trusts changed keys that the user has accepted, and opens the messages that these had locked. The
 * key table lists the accepted devices until that is done and their attachments are stored: after a
 * failure or a restart, the sync passes go on with it.
 */
import { abortError, isAbortError } from '#/base/errors';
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
import type { ChangedKey, Check } from '#/crypto/types';
import { noEncryption } from '#/engine/chatErrors';
import { NotKeptError } from '#/engine/device/mediaKeeper';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { keepFiles, reportLocked } from './afterOpening';
import { type Attempt, openLocked, type SentRows } from './openLocked';

const RETRY_MAX_MS = 30 * 60_000;
/** The first retry follows after about half a minute. */
const FIRST_RETRY = 5;

/** A key must not be replaced while messages are being opened with it. */
const turnsOf = perOwner(createSerial);
/** Attachments can take long, so they load outside those turns, but none of them twice. */
const fileTurnsOf = perOwner(createSerial);
/** The attempts whose texts are open and whose attachments are not all stored. */
const loadingOf = perOwner(() => new Set<Attempt>());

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

/** Resolves when no texts are being opened. Before that, nobody knows which ones stay locked. */
export const openingEnded = (engine: Engine): Promise<void> => turnsOf(engine)(async () => {});

/**
 * What can follow once the texts are open. Never rejects, and tries until it is done. If the work is
 * cancelled, the devices stay listed, and a later pass goes on with what is missing.
 */
async function finish(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  const { store, devices, work, check } = attempt;
  const loading = loadingOf(engine).add(attempt);
  for (let failures = 0; loading.has(attempt); failures++) {
    try {
      await reportLocked(engine, sent, attempt);
      await fileTurnsOf(engine)(() => keepFiles(sent, attempt));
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
async function openAccepted(engine: Engine, work: AccountWork, isWanted: Choice): Promise<boolean> {
  const attempt = await startAttempt(engine, work, isWanted);
  if (!attempt) return false;
  const sent = await openLocked(engine, attempt);
  void finish(engine, sent, attempt);
  return true;
}

/** Every pass calls this. Resolves to whether it has opened messages. */
export async function resumeOpening(engine: Engine): Promise<boolean> {
  const { state } = engine;
  const work = engine.captureAccountWork();
  if (!work || isWaiting(state.openingBackoff?.wait)) return false;
  // Set before the try, so that the passes that run meanwhile don't start another one.
  const failures = (state.openingBackoff?.failures ?? 0) + 1;
  const wait = waitFor(Math.min(RETRY_MAX_MS, 1000 * 2 ** failures));
  state.openingBackoff = { failures, wait };
  const hasOpened = await turnsOf(engine)(() =>
    openAccepted(engine, work, (device) => !isLoading(engine, device)),
  );
  state.openingBackoff = undefined;
  return hasOpened;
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
    if (unfinished) await openLocked(engine, unfinished);
    await work.enc!.acceptKeys(accepted, check);
    check();
    await openAccepted(engine, work, isAccepted).catch((error) => {
      // The keys are accepted all the same, and the next pass goes on with the messages.
      if (isAbortError(error)) throw error;
    });
  });
  check();
  if (work.store) engine.kickPass();
}
