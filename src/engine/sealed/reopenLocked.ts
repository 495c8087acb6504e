/**
 * Retries the messages that changed keys had locked, after the user has accepted those keys. The
 * results are merged into the current rows under the row lock.
 */
import { isAbortError } from '#/base/errors';
import type { ChatId, UserId } from '#/base/ids';
import { E2EEError } from '#/crypto/E2EEError';
import { decodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import type { Check, DeviceRef, E2EE } from '#/crypto/types';
import { lockReason } from '#/crypto/unopenedReports';
import { type FetchRaw, lockedId } from '#/engine/device/mediaKeeper';
import { applyReaction } from '#/engine/reactions/storedReactions';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { addControls } from './handledControls';
import { type OnControl, openedRow } from './sealedCopies';

export interface ReopenResult {
  opened: KeptMessage[];
  still: KeptMessage[];
}

const sentBy = (row: KeptMessage, devices: readonly DeviceRef[]) =>
  devices.some(({ userId, deviceId }) => row.senderId === userId && row.fromDevice === deviceId);

/** Sealed for a key that is no longer trusted: it will never open. */
function reasonNow(error: E2EEError, row: KeptMessage, waiting: readonly DeviceRef[]) {
  const isOldKey = error.code === 'key_changed' && !sentBy(row, waiting);
  return isOldKey ? 'old_key' : lockReason(error);
}

async function retry(
  enc: E2EE,
  row: KeptMessage,
  onControl: OnControl,
  waiting: readonly DeviceRef[],
): Promise<KeptMessage> {
  const device = { userId: row.senderId, deviceId: row.fromDevice! };
  try {
    const text = await enc.open(device, row.sealed!, { defer: true, again: true });
    return openedRow(row, text, onControl);
  } catch (error) {
    if (!(error instanceof E2EEError)) throw error;
    return { ...row, sealedErr: reasonNow(error, row, waiting) };
  }
}

async function writeBack(store: LocalStore, chatId: ChatId, rows: KeptMessage[], check: Check) {
  const stored = new Map((await store.list(chatId)).map((row) => [row.id, row]));
  check();
  const messages = rows.flatMap((row) => {
    const now = stored.get(row.id);
    if (row.control || !now || now.deleted) return [];
    const { reactions, unopened } = now;
    return [{ ...row, ...(reactions && { reactions }), ...(unopened && { unopened }) }];
  });
  if (messages.length > 0) await store.put(chatId, messages);
  const controls = rows.filter((row) => row.control);
  for (const row of controls) {
    // The row goes last: if the reaction can't be stored now, the next try needs it.
    if (row.reaction) await applyReaction(store, chatId, row.reaction, row.senderId, check);
    check();
    await store.removeById(chatId, row.id);
  }
  const ids = controls.map(({ id }) => id);
  await addControls(store, chatId, ids);
}

export async function reopenLocked(
  enc: E2EE,
  store: LocalStore,
  chatId: ChatId,
  devices: readonly DeviceRef[],
  onControl: OnControl,
  waiting: readonly DeviceRef[],
  check: Check,
): Promise<ReopenResult> {
  const locked = (await store.list(chatId)).filter(
    (row) => row.enc && !row.secure && row.sealed && !row.deleted && sentBy(row, devices),
  );
  check();
  if (locked.length === 0) return { opened: [], still: [] };
  const rows: KeptMessage[] = [];
  await enc.begin();
  try {
    for (const row of locked) {
      check();
      rows.push(await retry(enc, row, onControl, waiting));
    }
    check();
    await withRows(chatId, () => writeBack(store, chatId, rows, check));
    check();
  } catch (error) {
    await enc.discard();
    throw error;
  }
  // Even if this fails it ends the batch, and a discard would then drop the next one.
  await enc.flush();
  const messages = rows.filter((row) => !row.control);
  return {
    opened: messages.filter((row) => row.secure),
    still: messages.filter((row) => !row.secure),
  };
}

/** The devices whose keys in the directory still differ from the ones this device trusts. */
export async function keysStillChanged(
  enc: E2EE,
  userIds: readonly UserId[],
  check: Check,
  signal?: AbortSignal,
): Promise<DeviceRef[]> {
  const devices: DeviceRef[] = [];
  for (const userId of new Set(userIds)) {
    try {
      const safety = await enc.safety(userId, signal, check);
      if (safety.state !== 'changed') continue;
      devices.push(
        ...safety.changed.map(({ userId: user, deviceId }) => ({ userId: user, deviceId })),
      );
    } catch (error) {
      // If the directory can't be read, this user's keys count as unchanged.
      if (isAbortError(error)) throw error;
    }
  }
  return devices;
}

/** Opens the attachments of reopened messages, from the sealed copies kept here if it can. */
export async function keepReopened(
  chatId: ChatId,
  store: LocalStore,
  opened: readonly KeptMessage[],
  fetchRaw: FetchRaw,
  check: Check,
): Promise<void> {
  for (const { media, deleted, body, seq, createdAt } of opened) {
    const payload = media && !deleted ? decodeFilePayload(body) : null;
    if (!media || payload?.id !== media.id) continue;
    try {
      if (await store.hasMedia(media.id)) continue;
      check();
      const locked = await store.getMedia(lockedId(media.id));
      const raw = locked?.bytes ?? (await fetchRaw(media.id));
      check();
      const mime = payload.mime || media.mime;
      const bytes = openFile(raw, payload.key);
      await store.putMedia(chatId, { mediaId: media.id, seq, createdAt, mime, bytes });
    } catch (error) {
      // One attachment that fails must not keep the other messages locked.
      if (isAbortError(error)) throw error;
    }
  }
  check();
}
