/**
 * Tracks undecryptable messages in the store: received ones that must be reported to their senders,
 * and sent ones that their receivers have reported.
 */

import type { ChatId, MessageId, UserId } from '#/base/ids';
import { parseJson } from '#/base/json';
import type { Check } from '#/crypto/types';
import type { UnopenedReports } from '#/crypto/unopenedReports';
import type { KeptMessage } from '#/model/records';
import { findStored, type SearchRange } from './findStored';
import type { LocalStore, LockedMessage } from './types';
import { withRows } from './withRows';

/**
 * Beyond this many ids per chat the oldest are dropped, and would count as unreported again.
 */
const REPORTED_MAX = 500;
const PAUSES = 'e2ee-rep-at';
const reportedKey = (chatId: ChatId) => `e2ee-rep:${chatId}`;

type Rows = Pick<LocalStore, 'list' | 'put'>;
type Meta = Pick<LocalStore, 'getMeta' | 'setMeta'>;

/**
 * The sender's device is required because the report is addressed to it. Other errors, such as
 * `key_changed`, are not reported.
 */
export const reportableRow = (row: KeptMessage, ownUserId: UserId): boolean =>
  !!row.enc &&
  !row.secure &&
  !!row.sealed &&
  !row.deleted &&
  !!row.fromDevice &&
  row.senderId !== ownUserId &&
  (row.sealedErr === 'undecryptable' || row.sealedErr === 'no_session');

/** Already reported, oldest first. */
export const reportedIds = async (store: Meta, chatId: ChatId): Promise<Set<MessageId>> =>
  new Set(JSON.parse((await store.getMeta(reportedKey(chatId))) ?? '[]'));

export async function rememberReported(store: Meta, chatId: ChatId, ids: MessageId[]) {
  if (ids.length === 0) return;
  const reported = await reportedIds(store, chatId);
  // An id that is already in the list moves to its end, so it is dropped last.
  for (const id of ids) reported.delete(id);
  const kept = [...reported, ...ids].slice(-REPORTED_MAX);
  await store.setMeta(reportedKey(chatId), JSON.stringify(kept));
}

/** Stored messages to report, oldest first. */
export async function lockedToReport(
  store: Rows & Meta,
  chatId: ChatId,
  ownUserId: UserId,
  range: SearchRange = {},
): Promise<LockedMessage[]> {
  const isLocked = (row: KeptMessage) => reportableRow(row, ownUserId);
  const locked = await findStored(store, chatId, isLocked, range);
  // Saves reading the metadata when there is nothing to compare.
  if (locked.length === 0) return [];
  const reported = await reportedIds(store, chatId);
  // The account may have ended during the read; the check then throws before anything is returned.
  range.check?.();
  // `fromDevice` is set here, since `reportableRow` accepts no row without it.
  return locked
    .filter(({ id }) => !reported.has(id))
    .map(({ id, senderId, fromDevice }) => ({
      id,
      device: { userId: senderId, deviceId: fromDevice! },
    }));
}

/** Marks sent messages as undecryptable for this receiver, and returns the changed rows. */
export async function markUnopened(
  store: Rows,
  chatId: ChatId,
  ownUserId: UserId,
  reporterId: UserId,
  ids: MessageId[],
  check: Check = () => {},
): Promise<KeptMessage[]> {
  check();
  if (reporterId === ownUserId || ids.length === 0) return [];
  const named = new Set(ids);
  // The rows are read, changed and written back whole, so another writer must not come between. A
  // caller that already holds this chat's lock would deadlock.
  return withRows(chatId, async () => {
    // Waiting for the lock can take a while, so the check from before it is repeated.
    check();
    // Counts distinct ids, so a repeated id does not raise the limit.
    const range = { most: named.size, check };
    const found = await findStored(store, chatId, ({ id }) => named.has(id), range);
    const changed = found
      .filter(({ senderId, enc, unopened }) => {
        // The ids come from the reporter's side, so those of other people's or plain messages are
        // ignored. A second report by the same user changes nothing.
        return senderId === ownUserId && enc && !unopened?.includes(reporterId);
      })
      .map((row) => ({ ...row, unopened: [...(row.unopened ?? []), reporterId] }));
    check();
    if (changed.length > 0) await store.put(chatId, changed);
    // If this throws, the rows are already stored but the caller does not get them.
    check();
    return changed;
  });
}

/**
 * One entry holds the pauses of all chats and is replaced as a whole.
 */
export const savePauses = (store: Meta, reports: UnopenedReports): Promise<void> =>
  store.setMeta(PAUSES, JSON.stringify(reports.pauses()));

export async function loadPauses(store: Meta, reports: UnopenedReports) {
  const pairs = parseJson(await store.getMeta(PAUSES));
  // Without a usable list, `reports` stays as it was.
  if (!Array.isArray(pairs)) return;
  reports.resume(pairs.filter((pair) => Array.isArray(pair) && pair.length === 2));
}
