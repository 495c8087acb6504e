/**
 * Opens the stored texts that changed keys had locked, once the user has accepted these keys. It goes
 * through all chats in the order of sending, because a device uses one sequence of keys for them, and
 * only a limited number of keys may be skipped.
 */
import type { ChatId } from '#/base/ids';
import type { AcceptedDevice } from '#/crypto/peers';
import { MAX_STORED_SKIPPED } from '#/crypto/ratchet';
import { keysBefore } from '#/crypto/Session';
import { newestStored } from '#/engine/device/goneHere';
import { nextPart } from '#/engine/device/pulledChat';
import { setDevicePreview } from '#/engine/engineState';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import { findStored } from '#/store/findStored';
import { markUnopened } from '#/store/unopenedMessages';
import { type FoundControl, isFromOne, type Retry, retryLocked } from './retryLocked';

/** One try to open the texts of these devices. */
export interface Attempt extends Retry {
  readonly devices: readonly AcceptedDevice[];
  readonly work: AccountWork;
}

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

/** Finds what these devices have sent to the chats since the last call with the same `readTo`. */
async function findSent(
  chatIds: readonly ChatId[],
  readTo: Map<ChatId, number>,
  { store, devices, check }: Attempt,
): Promise<SentRows[]> {
  const isSent = (row: KeptMessage) => !!row.enc && !row.deleted && isFromOne(row, devices);
  const sent: SentRows[] = [];
  for (const chatId of chatIds) {
    const since = readTo.get(chatId) ?? 0;
    const newest = await store.maxSeq(chatId);
    readTo.set(chatId, newest);
    const rows = newest > since ? await findStored(store, chatId, isSent, { since, check }) : [];
    if (rows.length === 0) continue;
    const locked = rows.filter((row) => !row.secure && row.sealed);
    sent.push({ chatId, locked, failed: [], files: rows.filter((row) => row.secure && row.media) });
  }
  return sent;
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

/** The others are sealed for another key, or were opened before. */
const mayOpenLater = ({ sealedErr }: KeptMessage) =>
  sealedErr === 'undecryptable' || sealedErr === 'no_session';

/** Tries the rest again as long as others open. */
async function openInOrder(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  for (let hasOpened = true; hasOpened; ) {
    hasOpened = false;
    const round = sent.map((chat) => ({ ...chat, rows: chat.locked.splice(0) }));
    for (let part = nextPart(round); part.size > 0; part = nextPart(round)) {
      for (const [{ chatId, rows, locked, failed, files }, count] of part) {
        const tried = await retryLocked(chatId, rows.splice(0, count), attempt, (controls) =>
          applyControls(engine, chatId, controls, attempt),
        );
        locked.push(...tried.filter(mayOpenLater));
        failed.push(...tried.filter((row) => !row.secure && !mayOpenLater(row)));
        const opened = tried.filter((row) => row.secure);
        files.push(...opened.filter((row) => row.media));
        const openedIds = opened.map(({ id }) => id);
        engine.unopened.drop(chatId, openedIds);
        hasOpened ||= opened.length > 0;
      }
    }
  }
}

export async function showNewest(engine: Engine, chatId: ChatId, { store, check }: Attempt) {
  const newest = await newestStored(store, chatId);
  check();
  setDevicePreview(engine.state, chatId, newest);
}

async function openAndShow(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  await openInOrder(engine, sent, attempt);
  for (const { chatId } of sent) await showNewest(engine, chatId, attempt);
  engine.kickPass();
}

/** Opened before the other groups have been read, these could drop the keys of texts there. */
const mustWait = (sent: readonly SentRows[]) =>
  sent.some(({ locked }) => locked.some((row) => keysBefore(row.sealed!) > MAX_STORED_SKIPPED));

/** Returns what these devices have sent, by chat. */
export async function openLocked(engine: Engine, attempt: Attempt): Promise<SentRows[]> {
  const sent: SentRows[] = [];
  const readTo = new Map<ChatId, number>();
  const [theirs = [], others = []] = await chatsToRead(engine, attempt);
  for (const chatIds of [theirs, others]) {
    sent.push(...(await findSent(chatIds, readTo, attempt)));
    if (chatIds === others || !mustWait(sent)) await openAndShow(engine, sent, attempt);
  }
  // Texts that have arrived meanwhile, also in new chats, were too many keys ahead to open at once.
  const chatIds = (await chatsToRead(engine, attempt)).flat();
  const arrived = await findSent(chatIds, readTo, attempt);
  if (arrived.length > 0) await openAndShow(engine, arrived, attempt);
  return [...sent, ...arrived];
}
