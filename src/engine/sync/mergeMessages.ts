/**
 * Merges messages of the server or the store into a chat's row. The row keeps what only it has:
 * unsent messages and local previews of sent media. Unchanged messages keep their row objects.
 */
import type { UserId } from '#/base/ids';
import { isSameList } from '#/base/lists';
import { isSame } from '#/base/sameRecord';
import { unseenControl } from '#/crypto/controls';
import type { ChatHistory } from '#/engine/queues.types';
import { followSent, inOrder, isSendingOrFailed, withMessages } from '#/engine/rows';
import { getLocale } from '#/i18n/locale';
import { withReadStatus } from '#/model/chats/chatRow';
import { toMessage } from '#/model/messages/messageRow';
import { seenByAll } from '#/model/messages/readStatus';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import { isDeviceKept } from './keptView';

interface MadeRow {
  row: MessageRow;
  /** What the row shows besides its message. */
  context: string;
}

const madeRows = new WeakMap<KeptMessage, MadeRow>();

/** Makes a row only if its message is new, or the day, the language or the user's role has changed. */
function rowMaker(chat: Conversation, meId: UserId) {
  const isSeen = seenByAll(chat.members.filter(({ userId }) => userId !== meId));
  const role = chat.members.find(({ userId }) => userId === meId)?.role;
  const context = [meId, role, getLocale(), new Date().toDateString()].join();
  return {
    make(message: KeptMessage): MessageRow {
      const made = madeRows.get(message);
      // System messages also show names, which change at any time.
      const isValid = made?.context === context && message.kind !== 'system';
      return isValid ? withReadStatus(made.row, isSeen) : toMessage(message, meId, chat);
    },
    keep(message: KeptMessage, row: MessageRow) {
      // A preview is only valid for as long as the chat's row shows it.
      if (!row.preview) madeRows.set(message, { row, context });
    },
  };
}

interface Source {
  chat: Conversation;
  meId: UserId;
  messages: readonly KeptMessage[];
  /** Up to this sequence number, the row's other messages no longer exist. */
  completeTo?: number;
  /** The chat list lacks reactions and the marks of messages that others could not open. */
  isFromList?: boolean;
}

function withListGaps(old: MessageRow, made: MessageRow): MessageRow {
  const next: MessageRow = { ...made };
  if (old.isNew) next.isNew = true;
  const reactions = made.deleted ? undefined : (made.reactions ?? old.reactions);
  if (reactions) next.reactions = reactions;
  else delete next.reactions;
  if (old.unopened && !made.unopened) {
    next.unopened = true;
    next.status = old.status;
  }
  return next;
}

function rowsOf({ chat, meId, messages, isFromList }: Source, shown: readonly MessageRow[]) {
  const before = new Map(shown.map((row) => [row.id, row]));
  const maker = rowMaker(chat, meId);
  return messages.map((message) => {
    const made = maker.make(message);
    const old = before.get(message.id);
    // Until its own copy is stored, only the unsent row has the text of a sealed message.
    if (made.locked && old && isSendingOrFailed(old)) {
      return old.seq === made.seq ? old : { ...old, seq: made.seq };
    }
    const whole = old && isFromList ? withListGaps(old, made) : made;
    const next = old?.preview && !made.deleted ? { ...whole, preview: old.preview } : whole;
    const row = old && isSame(old, next) ? old : next;
    if (!isFromList) maker.keep(message, row);
    return row;
  });
}

function merged(row: ChatRow, source: Source): ChatRow {
  const { completeTo = 0 } = source;
  const made = rowsOf(source, row.messages);
  const seqOf = new Map(made.map(({ id, seq }) => [id, seq]));
  const others = followSent(row.messages, ({ id }) => seqOf.get(id)).filter(
    ({ id, seq }) => !seqOf.has(id) && (seq === undefined || seq > completeTo),
  );
  const messages = inOrder([...made, ...others]);
  return isSameList(messages, row.messages) ? row : withMessages(row, messages);
}

const topSeq = (messages: readonly { seq?: number }[]) =>
  messages.reduce((top, { seq = 0 }) => Math.max(top, seq), 0);

/** The chat's history as a pass has read it. */
export function withHistory(
  row: ChatRow,
  chat: Conversation,
  meId: UserId,
  history: ChatHistory,
): ChatRow {
  const messages = history.messages.filter((message) => !unseenControl(message));
  const completeTo = Math.max(topSeq(messages), chat.lastSeq);
  const next = merged(row, { chat, meId, messages, completeTo });
  const shown = { ...next, loadedSeq: chat.rev, hasOlder: history.hasOlder };
  return isSame(row, shown) ? row : shown;
}

const showable = (stored: readonly KeptMessage[], { clearedSeq = 0 }: Conversation) =>
  stored.filter(
    (message) => message.kind !== 'op' && !unseenControl(message) && message.seq > clearedSeq,
  );

/** Adds stored messages to a row whose history no pass has loaded yet. */
export function withStored(
  row: ChatRow,
  stored: readonly KeptMessage[],
  meId: UserId,
  chat: Conversation,
): ChatRow {
  const messages = showable(stored, chat);
  return merged(row, { chat, meId, messages, completeTo: topSeq(messages) });
}

/**
 * Adds the newest stored messages. What a loaded row shows already stays, unless there could be a gap
 * between the two.
 */
export function withNewestStored(
  row: ChatRow,
  stored: readonly KeptMessage[],
  meId: UserId,
  chat: Conversation,
): ChatRow {
  const shown = new Set(row.messages.map(({ id }) => id));
  const isJoined = row.loadedSeq > 0 && stored[0] && shown.has(stored[0].id);
  if (!isJoined) return withStored(row, stored, meId, chat);
  const messages = showable(stored, chat).filter(({ id }) => !shown.has(id));
  return merged(row, { chat, meId, messages });
}

/** Adds or updates the message that the chat list shows. */
export function withLastMessage(row: ChatRow, chat: Conversation, meId: UserId): ChatRow {
  const last = chat.last;
  if (!last || last.goneHere || last.awaitsOpening || unseenControl(last)) return row;
  if (chat.kind === 'space') return row;
  const isShown = row.messages.some(({ id }) => id === last.id);
  if (!isShown && last.seq <= topSeq(row.messages)) return row;
  // The server's history was read later, and may show an edit or deletion that the list lacks. But
  // notices show names, which can change without it.
  const isCurrent = !isDeviceKept(chat) && last.kind !== 'system' && row.loadedSeq >= chat.rev;
  if (isShown && isCurrent) return row;
  return merged(row, { chat, meId, messages: [last], isFromList: true });
}
