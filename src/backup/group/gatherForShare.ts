/** Collects the last messages that this device can read from before a member joined. */
import { timeOf } from '#/backup/outsideData';
import type { UserId } from '#/base/ids';
import { CONTROL_MARKER } from '#/crypto/controls';
import { decodeFilePayload, FILE_MARKER } from '#/crypto/filePayload';
import { goneHere } from '#/engine/device/goneHere';
import { type HistoryLine, stillAllowed } from '#/engine/history/sharedHistory';
import { storedText } from '#/i18n/t';
import { PREVIEW_MARKER } from '#/model/bodies/linkPreview';
import type { KeptMessage } from '#/model/records';
import type { ChatApi } from '#/net/types';
import type { LocalStore, PinnedConversation } from '#/store/types';
import { MAX_LENGTH } from './shareFormat';

const STORED_ROWS = 3000;
/**
 * With PAGE_ROWS this limits one gathering to 20 × 100 = 2000 messages from the server. After that
 * it returns what it has, even if that is fewer than `count`.
 */
const SERVER_PAGES = 20;
const PAGE_ROWS = 100;

export interface GatherOptions {
  /** ISO 8601: when the recipient joined. */
  before: string;
  count: number;
  serverNow: number;
  nameOf(userId: UserId): string;
}

/** The text and file name of a message. The key of an encrypted file never becomes part of them. */
export function wordsOf({
  body,
  media,
}: KeptMessage): Pick<HistoryLine, 'text' | 'file'> | undefined {
  let caption = body.split(PREVIEW_MARKER, 1)[0]!;
  let name = media?.name;
  if (caption.startsWith(FILE_MARKER)) {
    const payload = decodeFilePayload(caption);
    // A payload that can't be decoded is skipped whole, since falling back to the raw body could
    // pass on the file's key.
    if (!payload) return undefined;
    ({ caption, name } = payload);
  } else if (caption.startsWith(CONTROL_MARKER)) {
    return undefined;
  } else if (caption.startsWith('\u0001')) {
    caption = storedText('shared.historyGroup.otherContent');
  }
  if (!caption && !name) return undefined;
  // The cuts match the limits in `asMessage`, which rejects a longer line entirely instead of
  // shortening it. With a file name alone, the text stays an empty string.
  const text = caption.slice(0, MAX_LENGTH.text);
  return name ? { text, file: name.slice(0, MAX_LENGTH.file) } : { text };
}

export async function gatherForShare(
  api: Pick<ChatApi, 'messages'>,
  store: Pick<LocalStore, 'list' | 'getMeta'>,
  chat: PinnedConversation,
  { before, count, serverNow, nameOf }: GatherOptions,
): Promise<HistoryLine[]> {
  const joinedAt = timeOf(before);
  const removedHere = await goneHere(store, chat.id);
  // Keyed by `seq`, so a message found both in the store and on the server gives one line, and a
  // deletion can remove it again.
  const lines = new Map<number, HistoryLine>();

  function collect(message: KeptMessage) {
    const { id, seq, senderId, kind, createdAt } = message;
    const isReadable = !message.deleted && (!message.enc || message.secure);
    // An invalid time becomes NaN, which fails the comparison and leaves the message out. A
    // message from the very moment of the join is left out too.
    const isWanted =
      isReadable &&
      kind !== 'system' &&
      kind !== 'op' &&
      !removedHere.has(id) &&
      timeOf(createdAt) < joinedAt &&
      stillAllowed(message, chat, serverNow);
    const words = isWanted && wordsOf(message);
    if (!words) return;
    const name = nameOf(senderId).slice(0, MAX_LENGTH.name);
    lines.set(seq, { seq, senderId, name, createdAt, ...words });
  }

  // The store is read first, so that deletions reported by the server can still remove its lines.
  // Encrypted messages come only from here, as the loop below collects plain ones.
  for (const message of await store.list(chat.id, STORED_ROWS)) collect(message);

  for (let pages = 0, lowest = 0; pages < SERVER_PAGES; pages++) {
    const page = await api.messages(chat.id, lowest, PAGE_ROWS);
    if (page.length === 0) break;
    for (const message of page) {
      if (message.deleted) lines.delete(message.seq);
      // Once a chat is encrypted, a plain message can only have been made up by the server.
      else if (!message.enc && message.seq <= (chat.e2eeSince ?? Infinity)) collect(message);
    }
    // The page isn't empty here, so this is a real `seq`, and the next request continues below it.
    lowest = Math.min(...page.map(({ seq }) => seq));
    // Stored lines below `lowest` may still turn out to be deleted, so they don't count towards
    // stopping.
    const certain = [...lines.keys()].filter((seq) => seq >= lowest);
    if (lowest <= 1 || certain.length >= count) break;
  }
  return [...lines.values()].sort((a, b) => a.seq - b.seq).slice(-count);
}
