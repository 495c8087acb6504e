/**
 * Retries messages that changed keys had locked, after the user has accepted those keys. The results
 * are merged into the current rows under the row lock.
 */
import { isAbortError, isTransient } from '#/base/errors';
import type { ChatId, UserId } from '#/base/ids';
import { createScreenTurns } from '#/base/screenTurns';
import { E2EEError } from '#/crypto/E2EEError';
import { decodeFilePayload } from '#/crypto/filePayload';
import type { Check, ControlMessage, DeviceRef, E2EE } from '#/crypto/types';
import { lockReason } from '#/crypto/unopenedReports';
import { type FetchRaw, lockedId, NotKeptError, openWith } from '#/engine/device/mediaKeeper';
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
  check: Check;
}

export type FoundControl = [row: KeptMessage, control: ControlMessage];

/** What these devices have sent to one chat, oldest first. */
export interface SentRows {
  readonly chatId: ChatId;
  /** Still to be tried. */
  readonly locked: KeptMessage[];
  /** Tried, and they will not open even if others do. */
  readonly failed: KeptMessage[];
  /** Readable messages with attachments. */
  readonly files: KeptMessage[];
}

const sentBy = (row: KeptMessage, devices: readonly DeviceRef[]) =>
  devices.some(({ userId, deviceId }) => row.senderId === userId && row.fromDevice === deviceId);

/**
 * Returns undefined if these devices have sent nothing to the chat above the sequence number `since`.
 * Reads a page at a time, because a long history in one piece would freeze the screen.
 */
export async function readSent(
  chatId: ChatId,
  { store, devices, check }: Reopening,
  since = 0,
): Promise<SentRows | undefined> {
  const giveWay = createScreenTurns();
  const sent: KeptMessage[] = [];
  for (let before: number | undefined; before === undefined || before > since + 1; ) {
    const page = (await store.list(chatId, PAGE_ROWS, before)).filter(({ seq }) => seq > since);
    check();
    if (page.length === 0) break;
    sent.push(...page.filter((row) => row.enc && !row.deleted && sentBy(row, devices)));
    before = page[0]!.seq;
    await giveWay();
  }
  if (sent.length === 0) return undefined;
  sent.sort((a, b) => a.seq - b.seq);
  return {
    chatId,
    locked: sent.filter((row) => !row.secure && row.sealed),
    failed: [],
    files: sent.filter((row) => row.secure && row.media),
  };
}

async function retry(enc: E2EE, row: KeptMessage, onControl: OnControl): Promise<KeptMessage> {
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
  { store, check }: Reopening,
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
export async function reopenLocked(
  chatId: ChatId,
  locked: readonly KeptMessage[],
  reopening: Reopening,
  applyControls: ApplyControls,
): Promise<KeptMessage[]> {
  const { enc, store, check } = reopening;
  const controls: FoundControl[] = [];
  const rows: KeptMessage[] = [];
  await enc.begin();
  try {
    for (const row of locked) {
      check();
      rows.push(await retry(enc, row, (...found) => controls.push(found)));
    }
    check();
    const opened = rows.filter((row) => row.secure);
    await withRows(chatId, () => writeBack(reopening, chatId, opened));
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
  reopening: Reopening,
): Promise<KeptMessage[]> {
  const known = rows.map((row) => {
    // Sealed for a key that is no longer trusted: it will never open.
    const isOldKey = row.sealedErr === 'key_changed' && !sentBy(row, waiting);
    return isOldKey ? { ...row, sealedErr: 'old_key' } : row;
  });
  return withRows(chatId, () => writeBack(reopening, chatId, known));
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
 * Stores the attachments that are missing, from the sealed copies kept here if it can. If the server
 * can't be asked now, it rejects after it has tried those that are here.
 */
export async function keepFiles(
  sent: readonly SentRows[],
  { store, check }: Reopening,
  fetchRaw: FetchRaw,
): Promise<void> {
  let unanswered: unknown;
  let unkept: unknown;
  /** The device had no room for an attachment of this size. */
  let tooLarge = Number.POSITIVE_INFINITY;
  const download = (id: string) =>
    fetchRaw(id).catch((error) => {
      if (isTransient(error)) unanswered = error;
      else if (isAbortError(error)) throw error;
      // Otherwise the server no longer has the file.
    });
  // Newest first, because a pull may be downloading the same attachments from the other end.
  const rows = sent.flatMap(({ chatId, files }) =>
    files.toReversed().map((row) => ({ chatId, row })),
  );
  for (const { chatId, row } of rows) {
    const { media, seq, createdAt } = row;
    const payload = media && decodeFilePayload(row.body);
    if (!media || payload?.id !== media.id || (await store.hasMedia(media.id))) continue;
    check();
    const locked = await store.getMedia(lockedId(media.id));
    const isSkipped = unanswered !== undefined || media.size >= tooLarge;
    const sealed = locked?.bytes ?? (isSkipped ? undefined : await download(media.id));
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
    }).catch((error) => {
      if (isAbortError(error)) throw error;
      // The device may have no room for this one, but for smaller ones.
      if (locked) {
        unkept ??= error;
      } else {
        unkept = new NotKeptError('attachment not stored', { cause: error });
        tooLarge = media.size;
      }
    });
  }
  check();
  if (unkept ?? unanswered) throw unkept ?? unanswered;
}
