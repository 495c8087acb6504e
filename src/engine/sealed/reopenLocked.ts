/**
 * Retries the messages of one chat that changed keys had locked, after the user has accepted those
 * keys. The results are merged into the current rows under the row lock.
 */
import { isAbortError } from '#/base/errors';
import type { ChatId, UserId } from '#/base/ids';
import { createScreenTurns } from '#/base/screenTurns';
import { E2EEError } from '#/crypto/E2EEError';
import { decodeFilePayload } from '#/crypto/filePayload';
import type { Check, ControlMessage, DeviceRef, E2EE } from '#/crypto/types';
import { lockReason } from '#/crypto/unopenedReports';
import { type FetchRaw, lockedId, openWith } from '#/engine/device/mediaKeeper';
import { applyReaction, storedAt } from '#/engine/reactions/storedReactions';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { addControls } from './handledControls';
import { type OnControl, openedRow } from './sealedCopies';

const PAGE_ROWS = 200;

/** One try to open the messages of these devices. */
export interface Reopening {
  enc: E2EE;
  store: LocalStore;
  devices: readonly DeviceRef[];
  /** Devices whose changed keys are still not accepted. Asks the server, but only once. */
  waiting(): Promise<readonly DeviceRef[]>;
  check: Check;
}

export type FoundControl = [row: KeptMessage, control: ControlMessage];

export interface ReopenResult {
  /** Messages with attachments, of the same devices, that were readable already. */
  before: KeptMessage[];
  opened: KeptMessage[];
  still: KeptMessage[];
}

const sentBy = (row: KeptMessage, devices: readonly DeviceRef[]) =>
  devices.some(({ userId, deviceId }) => row.senderId === userId && row.fromDevice === deviceId);

/** Reads a page at a time, because a long history in one piece would freeze the screen. */
async function readRows(
  { store, check }: Pick<Reopening, 'store' | 'check'>,
  chatId: ChatId,
  isWanted: (row: KeptMessage) => boolean,
): Promise<KeptMessage[]> {
  const giveWay = createScreenTurns();
  const wanted: KeptMessage[] = [];
  for (let before: number | undefined; ; ) {
    const page = await store.list(chatId, PAGE_ROWS, before);
    check();
    if (page.length === 0) return wanted.sort((a, b) => a.seq - b.seq);
    wanted.push(...page.filter(isWanted));
    before = page[0]!.seq;
    await giveWay();
  }
}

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

async function writeBack(reopening: Reopening, chatId: ChatId, rows: KeptMessage[]) {
  const { store, check } = reopening;
  const ids = new Set(rows.map(({ id }) => id));
  const current = await readRows(reopening, chatId, ({ id }) => ids.has(id));
  const stored = new Map(current.map((row) => [row.id, row]));
  const messages = rows.flatMap((row) => {
    const now = stored.get(row.id);
    if (row.control || !now || now.deleted || now.secure) return [];
    const { reactions, unopened } = now;
    return [{ ...row, ...(reactions && { reactions }), ...(unopened && { unopened }) }];
  });
  if (messages.length > 0) await store.put(chatId, messages);
  for (const { reaction, senderId } of rows) {
    if (reaction) await applyReaction(store, chatId, reaction, senderId, check);
  }
}

async function removeControls(store: LocalStore, chatId: ChatId, rows: KeptMessage[]) {
  const ids = rows.filter((row) => row.control).map(({ id }) => id);
  await addControls(store, chatId, ids);
  for (const id of ids) await store.removeById(chatId, id);
}

type ApplyControls = (controls: readonly FoundControl[]) => Promise<void>;

/**
 * Every step can be repeated, so a try that fails or ends half-way costs nothing: control messages
 * are removed after they were applied, and the used keys are saved last.
 */
async function reopenRows(
  chatId: ChatId,
  locked: readonly KeptMessage[],
  reopening: Reopening,
  applyControls: ApplyControls,
): Promise<KeptMessage[]> {
  const { enc, store, waiting, check } = reopening;
  // Not during the batch, because the answer has to wait for its end.
  const stillChanged = await waiting();
  const controls: FoundControl[] = [];
  const rows: KeptMessage[] = [];
  await enc.begin();
  try {
    for (const row of locked) {
      check();
      rows.push(await retry(enc, row, (...found) => controls.push(found), stillChanged));
    }
    check();
    await withRows(chatId, () => writeBack(reopening, chatId, rows));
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

/** Returns undefined if these devices have sent nothing to the chat. */
export async function reopenLocked(
  chatId: ChatId,
  reopening: Reopening,
  applyControls: ApplyControls,
): Promise<ReopenResult | undefined> {
  const isSent = (row: KeptMessage) =>
    row.enc === true && !row.deleted && sentBy(row, reopening.devices);
  const sent = await readRows(reopening, chatId, isSent);
  if (sent.length === 0) return undefined;
  const locked = sent.filter((row) => !row.secure && row.sealed);
  const rows = locked.length > 0 ? await reopenRows(chatId, locked, reopening, applyControls) : [];
  const messages = rows.filter((row) => !row.control);
  return {
    before: sent.filter((row) => row.secure && row.media),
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

/**
 * Stores the attachments of reopened messages, from the sealed copies kept here if it can. It looks
 * for such copies of `before`, too: an earlier try may have ended before it got to the attachments.
 */
export async function keepReopened(
  chatId: ChatId,
  { before, opened }: ReopenResult,
  { store, check }: Reopening,
  fetchRaw: FetchRaw,
): Promise<void> {
  const download = (id: string) =>
    fetchRaw(id).catch((error) => {
      // The screen that shows the file downloads it again.
      if (isAbortError(error)) throw error;
    });
  for (const row of [...before, ...opened]) {
    const { media, seq, createdAt } = row;
    const payload = media && decodeFilePayload(row.body);
    if (!media || payload?.id !== media.id || (await store.hasMedia(media.id))) continue;
    check();
    const locked = await store.getMedia(lockedId(media.id));
    const sealed = locked?.bytes ?? (opened.includes(row) ? await download(media.id) : undefined);
    check();
    const bytes = sealed && openWith(sealed, payload);
    if (!bytes) continue;
    const mime = payload.mime || media.mime;
    await withRows(chatId, async () => {
      // The message may have been deleted or cleared meanwhile.
      const now = await storedAt(store, chatId, row.id, seq);
      check();
      if (!now || now.deleted) return;
      await store.putMedia(chatId, { mediaId: media.id, seq, createdAt, mime, bytes });
    });
  }
  check();
}
