/**
 * Builds the rows from the server's conversations. A row stays the same object as long as its
 * conversation does.
 */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import { isSame } from '#/base/sameRecord';
import { exitKnown } from '#/engine/device/removedChats';
import type { ChatHistory } from '#/engine/queues.types';
import { isAwaitingServer, mapKeeping, withMessages, withPreviewTime } from '#/engine/rows';
import { t } from '#/i18n/t';
import { toChat } from '#/model/chats/chatRow';
import type { ChatRow, Conversation } from '#/model/records';
import { withHistory, withLastMessage } from './mergeMessages';

interface Source {
  chat: Conversation;
  /**
   * Changes with the day and with each stream connection, which invalidate day labels and presence.
   */
  epoch: string;
}

/**
 * What each row was built from. A row that was changed elsewhere has no entry, so it is rebuilt.
 */
const sources = new WeakMap<ChatRow, Source>();

/**
 * Changes a field that doesn't come from the server's record, so that the next merge keeps the row.
 */
export function markRow(row: ChatRow, change: (row: ChatRow) => ChatRow): ChatRow {
  const next = change(row);
  const source = sources.get(row);
  if (source && next !== row) sources.set(next, source);
  return next;
}

/** The server doesn't know of an unsent message yet, which has moved its chat up. */
function withUnsentTime(row: ChatRow, old?: ChatRow): ChatRow {
  const last = row.messages.at(-1);
  const hasMoved = last && isAwaitingServer(last) && old && old.activity > row.activity;
  return withPreviewTime(hasMoved ? { ...row, activity: old.activity } : row);
}

function mergedRow(
  chat: Conversation,
  old: ChatRow | undefined,
  meId: UserId,
  history?: ChatHistory,
) {
  const messages = mapKeeping(old?.messages ?? [], (message) =>
    isAwaitingServer(message) && message.afterSeq === undefined
      ? { ...message, afterSeq: chat.lastSeq }
      : message,
  );
  const before = old?.live ? withMessages(old, messages) : undefined;
  // The user may have rejoined, so the marks of a removed group are dropped.
  const { removed: _, exitId: __, ...row } = toChat(chat, meId, before);
  if (!history) return withUnsentTime(before ? withLastMessage(row, chat, meId) : row, old);
  const base = before ? row : withMessages(row, messages.filter(isAwaitingServer));
  return withUnsentTime(withHistory(base, chat, meId, history), old);
}

/** Finds rows by id. It tries the next row first, because a new message moves only one chat. */
function rowFinder(rows: readonly ChatRow[]) {
  let next = 0;
  let byId: Map<ChatId, ChatRow> | undefined;
  return (id: ChatId): ChatRow | undefined => {
    for (const at of [next, next + 1]) {
      if (rows[at]?.id !== id) continue;
      next = at + 1;
      return rows[at];
    }
    byId ??= new Map(rows.map((row) => [row.id, row]));
    return byId.get(id);
  };
}

/** One row for each conversation, in their order. */
export function mergeChats(
  rows: readonly ChatRow[],
  chats: readonly Conversation[],
  meId: UserId,
  history?: ChatHistory,
  epoch = '',
): ChatRow[] {
  const rowOf = rowFinder(rows);
  return chats.map((chat) => {
    const old = rowOf(chat.id);
    const ownHistory = history?.id === chat.id ? history : undefined;
    const source = old && sources.get(old);
    if (old && !ownHistory && source?.chat === chat && source.epoch === epoch) return old;
    const made = mergedRow(chat, old, meId, ownHistory);
    const row = old && isSame(old, made) ? old : made;
    sources.set(row, { chat, epoch });
    return row;
  });
}

function withExitMark(row: ChatRow, chat: Conversation, meId: UserId): ChatRow {
  const exitId = exitKnown(chat, meId) ? chat.last?.id : undefined;
  const members = t('shared.removed.members');
  if (row.removed && row.exitId === exitId && row.members === members) return row;
  return { ...row, removed: true, members, exitId };
}

/** As `mergeChats`, with the groups that the user is no longer in behind the others. */
export function mergeKeepingRemoved(
  rows: readonly ChatRow[],
  chats: readonly Conversation[],
  removed: ReadonlyMap<ChatId, Conversation>,
  meId: UserId,
  history?: ChatHistory,
  epoch = '',
): ChatRow[] {
  const listed = removed.size > 0 ? new Set(chats.map(({ id }) => id)) : undefined;
  const kept = [...removed.values()].filter(({ id }) => !listed?.has(id));
  const merged = mergeChats(rows, [...chats, ...kept], meId, history, epoch);
  kept.forEach((chat, index) => {
    const at = chats.length + index;
    merged[at] = markRow(merged[at]!, (row) => withExitMark(row, chat, meId));
  });
  return merged;
}

/** Removes a message that the user deleted on this device only. */
export function withoutLocalMessage(
  row: ChatRow,
  id: MessageId,
  chat: Conversation | undefined,
  meId: UserId,
): ChatRow {
  const gone = row.messages.find((message) => message.id === id);
  const left = { ...row, messages: row.messages.filter((message) => message !== gone) };
  if (gone && isAwaitingServer(gone) && chat?.last && !left.messages.some(isAwaitingServer)) {
    const { activity, listTime } = toChat(chat, meId);
    return { ...left, activity, listTime };
  }
  return withPreviewTime(left);
}
