/**
 * Builds the rows from the server's conversations, keeping what only the rows have: unsent
 * messages, local previews of sent media, and older pages. A row stays the same object as long as
 * its conversation does.
 */
import { unseenControl } from '#/crypto/controls';
import { exitKnown } from '#/engine/device/removedChats';
import type { ChatHistory } from '#/engine/queues.types';
import {
  followSent,
  inOrder,
  isAwaitingServer,
  mapKeeping,
  withMessages,
  withPreviewTime,
} from '#/engine/rows';
import { t } from '#/i18n/t';
import { toChat } from '#/model/chats/chatRow';
import { toMessage } from '#/model/messages/messageRow';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import { isSame } from './sameRecord';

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

const topSeq = (messages: readonly { seq?: number }[]) =>
  messages.reduce((top, { seq = 0 }) => Math.max(top, seq), 0);

function rowsOf(
  messages: readonly KeptMessage[],
  meId: string,
  chat: Conversation,
  old: MessageRow[],
) {
  const before = new Map(old.map((row) => [row.id, row]));
  return messages.map((message) => {
    const made = toMessage(message, meId, chat);
    const shown = before.get(made.id);
    const row = shown?.preview && !made.deleted ? { ...made, preview: shown.preview } : made;
    return shown && isSame(shown, row) ? shown : row;
  });
}

export function withHistory(
  row: ChatRow,
  chat: Conversation,
  meId: string,
  history: ChatHistory,
  old: MessageRow[],
): ChatRow {
  const shown = history.messages.filter((message) => !unseenControl(message));
  const loaded = rowsOf(shown, meId, chat, old);
  const seqOf = new Map(loaded.map(({ id, seq }) => [id, seq]));
  const top = Math.max(topSeq(loaded), chat.lastSeq);
  const ownPending = followSent(old, ({ id }) => seqOf.get(id)).filter(
    (message) =>
      message.from === 'me' &&
      !seqOf.has(message.id) &&
      (isAwaitingServer(message) || (message.justSent && (message.seq ?? 0) > top)),
  );
  const messages = inOrder([...loaded, ...ownPending]);
  return { ...row, messages, loadedSeq: chat.rev, hasOlder: history.hasOlder };
}

/** The newest copy of a message that is shown already. */
function refreshed(old: MessageRow, last: MessageRow): MessageRow {
  const next: MessageRow = { ...last };
  if (old.isNew) next.isNew = true;
  if (old.preview && !last.deleted) next.preview = old.preview;
  const reactions = last.deleted ? undefined : (last.reactions ?? old.reactions);
  if (reactions) next.reactions = reactions;
  else delete next.reactions;
  if (old.unopened && !last.unopened) {
    next.unopened = true;
    next.status = old.status;
  }
  return isSame(old, next) ? old : next;
}

export function withLastMessage(row: ChatRow, chat: Conversation, meId: string): ChatRow {
  const last = chat.last;
  if (!last || last.goneHere || unseenControl(last) || chat.kind === 'space') return row;
  const message = toMessage(last, meId, chat);
  if (row.messages.some(({ id }) => id === last.id)) {
    const messages = mapKeeping(row.messages, (old) =>
      old.id === last.id ? refreshed(old, message) : old,
    );
    return withMessages(row, messages);
  }
  if (last.seq <= topSeq(row.messages)) return row;
  return withMessages(row, inOrder([...row.messages, message]));
}

function mergedRow(
  chat: Conversation,
  old: ChatRow | undefined,
  meId: string,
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
  if (history) return withPreviewTime(withHistory(row, chat, meId, history, messages));
  return withPreviewTime(before ? withLastMessage(row, chat, meId) : row);
}

/** Finds rows by id. It tries the next row first, because a new message moves only one chat. */
function rowFinder(rows: readonly ChatRow[]) {
  let next = 0;
  let byId: Map<string, ChatRow> | undefined;
  return (id: string): ChatRow | undefined => {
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
  meId: string,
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

function withExitMark(row: ChatRow, chat: Conversation, meId: string): ChatRow {
  const exitId = exitKnown(chat, meId) ? chat.last?.id : undefined;
  const members = t('shared.removed.members');
  if (row.removed && row.exitId === exitId && row.members === members) return row;
  return { ...row, removed: true, members, exitId };
}

/** As `mergeChats`, with the groups that the user is no longer in behind the others. */
export function mergeKeepingRemoved(
  rows: readonly ChatRow[],
  chats: readonly Conversation[],
  removed: ReadonlyMap<string, Conversation>,
  meId: string,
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

/** Adds stored messages to a row whose history no pass has loaded yet. */
export function withStored(
  row: ChatRow,
  stored: readonly KeptMessage[],
  meId: string,
  chat: Conversation,
): ChatRow {
  const wanted = stored.filter(
    (message) =>
      message.kind !== 'op' && !unseenControl(message) && message.seq > (chat.clearedSeq ?? 0),
  );
  if (wanted.length === 0) return row;
  const loaded = rowsOf(wanted, meId, chat, row.messages);
  const ids = new Set(loaded.map(({ id }) => id));
  const top = topSeq(loaded);
  const others = row.messages.filter(
    ({ id, seq }) => !ids.has(id) && (seq === undefined || seq > top),
  );
  return withMessages(row, inOrder([...loaded, ...others]));
}

/**
 * Adds the newest stored messages. What a loaded row shows already stays, unless there could be a gap
 * between the two.
 */
export function withNewestStored(
  row: ChatRow,
  stored: readonly KeptMessage[],
  meId: string,
  chat: Conversation,
): ChatRow {
  const shown = new Set(row.messages.map(({ id }) => id));
  const isJoined = row.loadedSeq > 0 && stored[0] && shown.has(stored[0].id);
  if (!isJoined) return withStored(row, stored, meId, chat);
  const missing = withStored(
    { ...row, messages: [] },
    stored.filter(({ id }) => !shown.has(id)),
    meId,
    chat,
  );
  if (missing.messages.length === 0) return row;
  return withMessages(row, inOrder([...row.messages, ...missing.messages]));
}

/** Removes a message that the user deleted on this device only. */
export function withoutLocalMessage(
  row: ChatRow,
  id: string,
  chat: Conversation | undefined,
  meId: string,
): ChatRow {
  const gone = row.messages.find((message) => message.id === id);
  const left = { ...row, messages: row.messages.filter((message) => message !== gone) };
  if (gone && isAwaitingServer(gone) && chat?.last && !left.messages.some(isAwaitingServer)) {
    const { activity, listTime } = toChat(chat, meId);
    return { ...left, activity, listTime };
  }
  return withPreviewTime(left);
}
