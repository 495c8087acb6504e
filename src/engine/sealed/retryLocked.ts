/**
 * Tries stored messages again that were locked until the user accepted changed keys. The results are
 * merged into the current rows under the row lock.
 */
import type { ChatId } from '#/base/ids';
import { E2EEError } from '#/crypto/E2EEError';
import type { Check, ControlMessage, DeviceRef, E2EE } from '#/crypto/types';
import { lockReason } from '#/crypto/unopenedReports';
import { applyReaction, storedAt } from '#/engine/reactions/storedReactions';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { addControls } from './handledControls';
import { type OnControl, openedRow } from './sealedCopies';

/** What the steps of a retry need. */
export interface Retry {
  enc: E2EE;
  store: LocalStore;
  /** Throws once the account or the key manager has changed. */
  check: Check;
}

export type FoundControl = [row: KeptMessage, control: ControlMessage];

export const isFromOne = (row: KeptMessage, devices: readonly DeviceRef[]) =>
  devices.some(({ userId, deviceId }) => row.senderId === userId && row.fromDevice === deviceId);

async function openAgain(enc: E2EE, row: KeptMessage, onControl: OnControl): Promise<KeptMessage> {
  const device = { userId: row.senderId, deviceId: row.fromDevice! };
  try {
    const text = await enc.open(device, row.sealed!, { defer: true, again: true });
    return openedRow(row, text, onControl);
  } catch (error) {
    if (!(error instanceof E2EEError)) throw error;
    return { ...row, sealedErr: lockReason(error) };
  }
}

async function writeBack(
  { store, check }: Retry,
  chatId: ChatId,
  rows: readonly KeptMessage[],
): Promise<KeptMessage[]> {
  const messages: KeptMessage[] = [];
  for (const row of rows) {
    const now = row.control ? undefined : await storedAt(store, chatId, row.id, row.seq);
    if (!now || now.deleted || now.secure) continue;
    // What others have added or withdrawn since `row` was read.
    const { reactions, unopened } = now;
    const { reactions: _, unopened: __, ...rest } = row;
    messages.push({ ...rest, ...(reactions && { reactions }), ...(unopened && { unopened }) });
  }
  check();
  if (messages.length > 0) await store.put(chatId, messages);
  for (const { reaction, senderId } of rows) {
    if (reaction) await applyReaction(store, chatId, reaction, senderId, check);
  }
  return messages;
}

async function removeControls(store: LocalStore, chatId: ChatId, rows: KeptMessage[]) {
  const ids = rows.filter((row) => row.control).map(({ id }) => id);
  await addControls(store, chatId, ids);
  for (const id of ids) await store.removeById(chatId, id);
}

type ApplyControls = (controls: readonly FoundControl[]) => Promise<void>;

/**
 * Returns the messages as they are now. Those that stay locked are not written, because they may open
 * after others have. Every step can be repeated, so a try that fails or ends half-way costs nothing:
 * control messages are removed after they were applied, and the used keys are saved last.
 */
export async function retryLocked(
  chatId: ChatId,
  locked: readonly KeptMessage[],
  retrying: Retry,
  applyControls: ApplyControls,
): Promise<KeptMessage[]> {
  const { enc, store, check } = retrying;
  const controls: FoundControl[] = [];
  const rows: KeptMessage[] = [];
  await enc.begin();
  try {
    for (const row of locked) {
      check();
      rows.push(await openAgain(enc, row, (...found) => controls.push(found)));
    }
    check();
    const opened = rows.filter((row) => row.secure);
    await withRows(chatId, () => writeBack(retrying, chatId, opened));
    await applyControls(controls);
    check();
    await withRows(chatId, () => removeControls(store, chatId, rows));
    check();
  } catch (error) {
    await enc.discard();
    throw error;
  }
  // Even if this fails it ends the batch, and a discard would then drop the next one.
  await enc.flush();
  return rows;
}

/**
 * Stores why these stay locked. Returns those that are still there. `waiting` are the devices whose
 * changed keys are still not accepted.
 */
export async function storeReasons(
  chatId: ChatId,
  rows: readonly KeptMessage[],
  waiting: readonly DeviceRef[],
  retrying: Retry,
): Promise<KeptMessage[]> {
  const known = rows.map((row) => {
    // Sealed for a key that is no longer trusted: it will never open.
    const isOldKey = row.sealedErr === 'key_changed' && !isFromOne(row, waiting);
    return isOldKey ? { ...row, sealedErr: 'old_key' } : row;
  });
  return withRows(chatId, () => writeBack(retrying, chatId, known));
}
