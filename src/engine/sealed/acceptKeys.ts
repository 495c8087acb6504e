/**
 * Trusts changed keys that the user has accepted, and opens the messages that these had locked. The
 * key table lists the accepted devices until that is done: after a failure or a restart, the sync
 * passes go on with it.
 */
import { abortError, isAbortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { perOwner } from '#/base/perOwner';
import { createSerial } from '#/base/serial';
import { isWaiting, waitFor } from '#/base/wait';
import { acceptedDevices, forgetAccepted, sameDevice } from '#/crypto/peers';
import type { ChangedKey, Check, DeviceRef } from '#/crypto/types';
import { noEncryption } from '#/engine/chatErrors';
import { newestStored } from '#/engine/device/goneHere';
import { setDevicePreview } from '#/engine/engineState';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { markUnopened, reportableRow } from '#/store/unopenedMessages';
import {
  type FoundControl,
  keepReopened,
  keysStillChanged,
  type Reopening,
  type ReopenResult,
  reopenLocked,
} from './reopenLocked';

const RETRY_MAX_MS = 30 * 60_000;

/** A key must not be replaced while messages are being opened with it. */
const turnsOf = perOwner(createSerial);

interface Attempt extends Reopening {
  work: AccountWork;
}

/** The work is cancelled if the account or the key manager changes. */
const checkOf =
  (engine: Engine, work: AccountWork): Check =>
  () => {
    work.check();
    if (engine.input.e2ee !== work.enc) throw abortError('key manager replaced');
  };

/** Undefined if there is nothing left to open. */
async function startAttempt(engine: Engine, work: AccountWork): Promise<Attempt | undefined> {
  const { enc, store } = work;
  if (!enc || !store) return undefined;
  const check = checkOf(engine, work);
  const devices = await acceptedDevices(store.kv);
  check();
  if (devices.length === 0) return undefined;
  const userIds = devices.map(({ userId }) => userId);
  let stillChanged: Promise<DeviceRef[]> | undefined;
  const waiting = () => {
    stillChanged ??= keysStillChanged(enc, userIds, check, work.signal);
    return stillChanged;
  };
  return { work, enc, store, devices, waiting, check };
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

async function reopenChat(engine: Engine, chatId: ChatId, attempt: Attempt) {
  const { store, work, check } = attempt;
  check();
  const result = await reopenLocked(chatId, attempt, (controls) =>
    applyControls(engine, chatId, controls, attempt),
  );
  if (!result) return undefined;
  for (const row of result.still) {
    if (!reportableRow(row, work.me)) continue;
    const device = { userId: row.senderId, deviceId: row.fromDevice! };
    engine.unopened.note(chatId, row.id, device);
  }
  const newest = await newestStored(store, chatId);
  check();
  setDevicePreview(engine.state, chatId, newest);
  engine.state.outdated.rowsChanged();
  return result;
}

/** The stored chats in which these devices may have written. Their users may have left a group. */
async function chatsToRead({ state }: Engine, { store, devices }: Attempt): Promise<ChatId[]> {
  const userIds = new Set(devices.map(({ userId }) => userId));
  const mayContain = (id: ChatId) => {
    const chat = state.knownChats.get(id) ?? state.restoredChats.get(id);
    if (!chat) return true;
    const isTheirs = chat.kind !== 'direct' || chat.members.some((one) => userIds.has(one.userId));
    return chat.e2ee && isTheirs;
  };
  return (await store.chatIds()).filter(mayContain);
}

async function reopenTexts(engine: Engine, attempt: Attempt) {
  const results = new Map<ChatId, ReopenResult>();
  for (const id of await chatsToRead(engine, attempt)) {
    const result = await reopenChat(engine, id, attempt);
    if (result) results.set(id, result);
  }
  attempt.check();
  return results;
}

/** Resolves to whether there was anything to open. */
async function reopenAll(engine: Engine, work: AccountWork): Promise<boolean> {
  const attempt = await startAttempt(engine, work);
  if (!attempt) return false;
  // An attachment can take long, or find no room, so all texts come first.
  const results = await reopenTexts(engine, attempt);
  engine.kickPass();
  for (const [id, result] of results) {
    await keepReopened(id, result, attempt, (mediaId) => work.api.mediaRaw(mediaId));
  }
  await forgetAccepted(attempt.store.kv);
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
  const isReopened = await turnsOf(engine)(() => reopenAll(engine, work));
  state.reopenBackoff = undefined;
  return isReopened;
}

/** Messages under the key that a device had until now can't be opened any more after this. */
async function trust(engine: Engine, work: AccountWork, keys: ChangedKey[]) {
  const unfinished = await startAttempt(engine, work);
  const isReplaced = unfinished?.devices.some((device) =>
    keys.some((key) => sameDevice(key, device)),
  );
  if (unfinished && isReplaced) await reopenTexts(engine, unfinished);
  await work.enc!.acceptKeys(keys, checkOf(engine, work));
}

export async function acceptKeys(engine: Engine, keys: ChangedKey[]): Promise<void> {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('key acceptance cancelled');
  if (!work.enc) throw noEncryption();
  const check = checkOf(engine, work);
  const accepted = keys.map((key) => ({ ...key }));
  await turnsOf(engine)(async () => {
    check();
    await trust(engine, work, accepted);
    check();
    await reopenAll(engine, work).catch((error) => {
      // The keys are accepted all the same, and the next pass goes on with the messages.
      if (isAbortError(error)) throw error;
    });
  });
  check();
  if (work.store) engine.kickPass();
}
