/**
 * Raw storage of messages, media and metadata in the encrypted database. Writes run one at a time,
 * and related writes share a transaction.
 */
import type { ChatId, UserId } from '#/base/ids';
import { utf8 } from '#/crypto/bytes';
import type { KeyChanges, KeyValues } from '#/crypto/types';
import type { Bind, SqlStep } from '#/platform/sql.types';
import { type DatabaseFile, databaseFile, IS_PLAIN_MEDIA } from './databaseFile';
import { searchRows } from './databaseSearch';
import { isSealedRow, parseRow } from './storedRow';
import type { DatabaseStore, MetaChanges, RowSelector, SealedHit, StoredRow } from './types';

/**
 * Metadata shares the kv table with the key entries, whose names are stored as given. The prefix
 * keeps them apart: `getMeta('x')` reads the entry `meta:x`, so no key name may start with it.
 */
const META = 'meta:';
/** Deleting takes up to twice as much free space, for SQLite's journal. */
const DELETED_AT_ONCE_BYTES = 2 * 1024 * 1024;

/**
 * Null removes the entry, so a reader can't tell a value set to null from one that was never set.
 * An empty string is kept as a value.
 */
const setEntry = (name: string, value: string | null): SqlStep =>
  value === null
    ? { sql: 'DELETE FROM kv WHERE k = ?', values: [name] }
    : { sql: 'INSERT OR REPLACE INTO kv (k, v) VALUES (?, ?)', values: [name, value] };

const setMetaEntries = (meta: MetaChanges = {}): SqlStep[] =>
  Object.entries(meta).map(([key, value]) => setEntry(META + key, value));

const setKeys = (changes: KeyChanges = new Map()): SqlStep[] =>
  [...changes].map(([name, value]) => setEntry(name, value));

/**
 * Times are stored in milliseconds, so `1970-01-01T00:00:01.000Z` becomes 1000. The `before`
 * condition below parses its time the same way, and the two must stay in the same unit.
 */
const putRow = (chatId: ChatId, row: StoredRow): SqlStep => ({
  sql: `INSERT OR REPLACE INTO messages (chat_id, seq, id, created_at, json)
    VALUES (?, ?, ?, ?, ?)`,
  values: [chatId, row.seq, row.id, Date.parse(row.createdAt), JSON.stringify(row)],
});

interface Condition {
  where: string;
  values: Bind[];
}

/** The conditions that choose a chat's rows, for messages and for their media. */
function selected(chatId: ChatId, { mediaId, id, before }: RowSelector) {
  // The chat's placeholder comes first, so further values must follow in the order of their
  // placeholders in the condition.
  const chosen = (condition: string, ...values: Bind[]): Condition => ({
    where: `chat_id = ?${condition}`,
    values: [chatId, ...values],
  });
  // A media id takes precedence over the other fields. `AND 0` is false for every row, so the
  // messages of the chat stay untouched when only an attachment is chosen.
  if (mediaId !== undefined) {
    return { messages: chosen(' AND 0'), media: chosen(' AND media_id = ?', mediaId) };
  }
  if (id !== undefined) {
    // Media rows are tied to their message by `seq`, not by its id, so the id is looked up in
    // `messages`. The values become chat, chat, id: one chat for the outer condition and one for
    // the subquery.
    const seqs = ' AND seq IN (SELECT seq FROM messages WHERE chat_id = ? AND id = ?)';
    return { messages: chosen(' AND id = ?', id), media: chosen(seqs, chatId, id) };
  }
  // An empty selector chooses the whole chat. With `before`, a row of exactly that time is kept.
  // Both tables have the two columns used here, so one condition serves both.
  const rows =
    before === undefined ? chosen('') : chosen(' AND created_at < ?', Date.parse(before));
  return { messages: rows, media: rows };
}

const deleteMedia = ({ where, values }: Condition): SqlStep => ({
  sql: `DELETE FROM media WHERE ${where}`,
  values,
});

const scrambleMedia = ({ where, values }: Condition): SqlStep => ({
  // SQLite's `randomblob(0)` returns one byte, not none.
  sql: `UPDATE media SET data = randomblob(length(data)) WHERE length(data) > 0 AND ${where}`,
  values,
});

/** Media are deleted first, because the query that selects them needs the message rows. */
function deleteSteps(chatId: ChatId, selector: RowSelector): SqlStep[] {
  const { messages, media } = selected(chatId, selector);
  return [
    deleteMedia(media),
    { sql: `DELETE FROM messages WHERE ${messages.where}`, values: messages.values },
  ];
}

function scrambleSteps(chatId: ChatId, selector: RowSelector): SqlStep[] {
  const { messages, media } = selected(chatId, selector);
  // Bytes, not characters: a shorter text would leave the end of the old one in the page.
  const length = 'length(CAST(json AS BLOB))';
  // Hex gives two characters per byte, and the integer division rounds down, hence the extra byte.
  // For 101 bytes of JSON, 51 random bytes give 102 digits, cut to 101. Hex never starts with a
  // brace, which is how `list` and `hasPlain` recognise and skip such rows.
  return [
    scrambleMedia(media),
    {
      sql: `UPDATE messages SET json = substr(hex(randomblob(${length} / 2 + 1)), 1, ${length})
        WHERE ${messages.where}`,
      values: messages.values,
    },
  ];
}

/** The ids to delete in each transaction. A large attachment gets one of its own. */
function inSmallGroups(media: readonly { id: string; bytes: number }[]): string[][] {
  const groups: string[][] = [];
  // Starts below zero so that the first entry opens a group even when it has no bytes.
  let room = -1;
  for (const { id, bytes } of media) {
    // With sizes of 1, 1 and 3 MiB, the first two fill one group exactly. The third exceeds the
    // room of 0 and opens its own, which leaves the room at -1, so whatever follows opens another.
    if (bytes > room) {
      groups.push([]);
      room = DELETED_AT_ONCE_BYTES;
    }
    groups.at(-1)!.push(id);
    room -= bytes;
  }
  return groups;
}

/** Has the same length as the overwritten text, which would otherwise remain in part. */
function readableAmongRandom(chatId: ChatId, row: StoredRow): SqlStep {
  // The closing brace is replaced by one more string member, which takes in the random text that
  // is left. Hex digits need no escaping there, so the result is valid JSON, provided that the row
  // was scrambled first.
  const start = `${JSON.stringify(row).slice(0, -1)},"random":"`;
  const end = '"}';
  // Counted in UTF-8 bytes, which equal characters in the scrambled hex text. If that has 100 and
  // start and end take 40, the 60 from position 41 on are kept, and the total is 100 again. If the
  // new row is longer than the old text, nothing is kept and the row grows.
  const bytes = utf8(start + end).length;
  return {
    sql: 'UPDATE messages SET json = ? || substr(json, ?) || ? WHERE chat_id = ? AND id = ?',
    values: [start, bytes + 1, end, chatId, row.id],
  };
}

/** One object per file, because key managers use its identity to detect that they share keys. */
const entriesOf = new WeakMap<DatabaseFile, KeyValues>();

function keyValues(file: DatabaseFile): KeyValues {
  const entries = entriesOf.get(file) ?? newKeyValues(file);
  entriesOf.set(file, entries);
  return entries;
}

function newKeyValues({ db, write }: DatabaseFile): KeyValues {
  // All entries of one call are written in a single transaction; `set` and `del` are calls with
  // one entry.
  const change = (changes: KeyChanges) => write((open) => open.atomic(setKeys(changes)));
  return {
    async get(name) {
      const rows = await (await db()).all<{ v: string }>('SELECT v FROM kv WHERE k = ?', [name]);
      return rows[0]?.v ?? null;
    },
    set: (name, value) => change(new Map([[name, value]])),
    del: (name) => change(new Map([[name, null]])),
    write: change,
  };
}

export function databaseStore(userId: UserId, scope: string): DatabaseStore {
  const file = databaseFile(userId, scope);
  const kv = keyValues(file);
  const all = async <T>(sql: string, ...values: Bind[]) => (await file.db()).all<T>(sql, values);
  const first = async <T>(sql: string, ...values: Bind[]) => (await all<T>(sql, ...values))[0];
  const atomic = (steps: SqlStep[]) => file.write((db) => db.atomic(steps));

  return {
    kv,
    getMeta: (key) => kv.get(META + key),
    setMeta: (key, value) => atomic([setEntry(META + key, value)]),

    // SQLite takes a negative limit as no limit. `beforeSeq` itself is excluded, so the lowest
    // `seq` of one page can be passed to get the page before it.
    async list(chatId, limit = -1, beforeSeq = Number.MAX_SAFE_INTEGER) {
      // Overwritten rows that still wait to be deleted must not make a page shorter.
      const sql = `SELECT json FROM messages WHERE chat_id = ? AND seq < ? AND json LIKE '{%'
        ORDER BY seq DESC LIMIT ?`;
      const rows = await all<{ json: string }>(sql, chatId, beforeSeq, limit);
      // The query runs from the newest so that the limit keeps the latest rows; callers get them
      // oldest first. Of `seq` 1 to 5, a limit of 2 before 5 selects 4 and 3, and returns 3 and 4.
      return rows
        .reverse()
        .map(({ json }) => parseRow(json, chatId))
        .filter((row) => row !== null);
    },
    async put(chatId, rows, { removed = [], meta, keys } = {}) {
      const removals = removed.flatMap((id) => deleteSteps(chatId, { id }));
      const puts = rows.map((row) => putRow(chatId, row));
      // Removals must come before the inserts: an id may be in both lists, when a deleted message
      // is replaced by its placeholder, and the new row would be lost otherwise. Metadata and keys
      // are saved together with the rows or not at all.
      const steps = [...removals, ...puts, ...setMetaEntries(meta), ...setKeys(keys)];
      if (steps.length > 0) await atomic(steps);
    },
    async maxSeq(chatId) {
      const sql = 'SELECT max(seq) AS seq FROM messages WHERE chat_id = ?';
      // For a chat without rows, `max` returns one row with null, which becomes 0.
      return (await first<{ seq: number | null }>(sql, chatId))?.seq ?? 0;
    },
    removeById: (chatId, id) => atomic(deleteSteps(chatId, { id })),
    pruneBefore: (chatId, time) =>
      file.write(async (db) => {
        // The steps are taken apart, in the order `deleteSteps` returns them, because the result
        // is the number of deleted messages without their media.
        const [media, messages] = deleteSteps(chatId, { before: time });
        await db.run(media!.sql, media!.values);
        return (await db.run(messages!.sql, messages!.values)).changes;
      }),
    async removeMedia(chatId, selector, overwrite) {
      const { where, values } = selected(chatId, selector).media;
      // The smallest first, because deleting a large one may need the space that they free.
      const media = await all<{ id: string; bytes: number }>(
        `SELECT media_id AS id, length(data) AS bytes FROM media WHERE ${where} ORDER BY bytes`,
        ...values,
      );
      // The list was read before, so each group names its media by id. Without media there are no
      // groups and nothing is written.
      for (const ids of inSmallGroups(media)) {
        const chosen = ids.map((id) => ({
          where: 'media_id = ? AND chat_id = ?',
          values: [id, chatId],
        }));
        // The random bytes are committed in a transaction of their own. Within the same one as the
        // deletion, they might never reach the database's pages.
        if (overwrite) await atomic(chosen.map(scrambleMedia));
        await atomic(chosen.map(deleteMedia));
      }
    },
    search: async (query, limit) => searchRows(await file.db(), query, limit),

    async usage() {
      const usage = await first<{ messages: number; attachments: number; attachmentBytes: number }>(
        `SELECT (SELECT count(*) FROM messages) AS messages, count(*) AS attachments,
          coalesce(sum(length(data)), 0) AS attachmentBytes FROM media`,
      );
      // An aggregate without grouping returns exactly one row, even for empty tables.
      return usage!;
    },
    async chatIds() {
      // Includes chats of which only media are left, and `UNION` drops duplicates.
      const sql = 'SELECT chat_id FROM messages UNION SELECT chat_id FROM media';
      return (await all<{ chat_id: string }>(sql)).map((row) => row.chat_id);
    },

    putMedia: (chatId, { mediaId, seq, createdAt, mime, bytes }) =>
      atomic([
        {
          // Empty bytes may arrive as NULL.
          sql: `INSERT OR REPLACE INTO media (media_id, chat_id, seq, created_at, mime, data)
            VALUES (?, ?, ?, ?, ?, coalesce(?, zeroblob(0)))`,
          values: [mediaId, chatId, seq, Date.parse(createdAt), mime, bytes],
        },
      ]),
    async getMedia(mediaId) {
      const sql = 'SELECT mime, data AS bytes FROM media WHERE media_id = ?';
      return (await first<{ mime: string; bytes: Uint8Array }>(sql, mediaId)) ?? null;
    },
    async hasMedia(mediaId) {
      return !!(await first('SELECT 1 AS found FROM media WHERE media_id = ?', mediaId));
    },
    async chatOfMedia(mediaId) {
      const sql = 'SELECT chat_id FROM media WHERE media_id = ?';
      return (await first<{ chat_id: string }>(sql, mediaId))?.chat_id ?? null;
    },
    async mediaOf(chatId) {
      // Leaves out the data, so a caller can load the attachments of a large chat one at a time.
      const rows = await all<{ mediaId: string; seq: number; at: number; mime: string }>(
        'SELECT media_id AS mediaId, seq, created_at AS at, mime FROM media WHERE chat_id = ?',
        chatId,
      );
      return rows.map(({ at, ...entry }) => ({ ...entry, createdAt: new Date(at).toISOString() }));
    },

    async hasPlain(chatId) {
      // `INDEXED BY` makes the query fail rather than scan the table if the index can't serve it,
      // so the condition and the index must be changed together. The limit applies to both halves,
      // so one plain row of either kind is enough.
      const found = await first(
        `SELECT 1 AS found FROM media INDEXED BY plain_media WHERE chat_id = ? AND ${IS_PLAIN_MEDIA}
          UNION ALL SELECT 1 FROM messages
          WHERE chat_id = ? AND json LIKE '{%' AND instr(json, '"qmSealed":') = 0
          LIMIT 1`,
        chatId,
        chatId,
      );
      return found !== undefined;
    },
    async sealedRows() {
      const rows = await all<{ chat_id: string; json: string }>(
        `SELECT chat_id, json FROM messages WHERE instr(json, '"qmSealed":') > 0
          ORDER BY created_at DESC`,
      );
      // The query finds the marker anywhere in the text; whether the row itself is sealed is
      // decided after parsing.
      return rows.flatMap(({ chat_id: chatId, json }): SealedHit[] => {
        const row = parseRow(json, chatId);
        return row && isSealedRow(row) ? [{ chatId, row }] : [];
      });
    },
    scramble: (chatId, selector, meta) =>
      atomic([...setMetaEntries(meta), ...scrambleSteps(chatId, selector)]),
    // The order matters, because the second step keeps part of the random text that the first one
    // wrote. In one transaction, the row is never left without readable JSON.
    scrambleAround: (chatId, row) =>
      atomic([...scrambleSteps(chatId, { id: row.id }), readableAmongRandom(chatId, row)]),
    clear: (chatId, meta) => atomic([...setMetaEntries(meta), ...deleteSteps(chatId, {})]),
    wipe: () => file.wipe(),
  };
}
