/*
 * Compares the app's SQL layer with the bare SQLite engine on the same inserts, and reading the
 * newest rows of a large chat with reading those of a small one. Both sides of the first
 * comparison take their rows from `valuesOf` and use the same key, table and statement. Databases
 * are opened, and filled where needed, before `ratioOf` is called.
 */
import * as SQLite from '@journeyapps/wa-sqlite';
import createModule from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs';
import wasmUrl from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm?url';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import { sql } from '#/platform/sql';
import type { Db } from '#/platform/sql.types';
import { type Bench, fastestOf, ratioOf } from './measure';

const KEY = `PRAGMA key = "x'${'a1'.repeat(32)}'"`;
/**
 * The key on `(chat, seq)` lets `NEWEST` walk one chat backwards and stop after 50 rows, without
 * sorting the chat.
 */
const TABLE = `CREATE TABLE messages (chat TEXT NOT NULL, seq INTEGER NOT NULL, json TEXT NOT NULL,
  PRIMARY KEY (chat, seq))`;
const PUT = 'INSERT OR REPLACE INTO messages VALUES (?, ?, ?)';
const NEWEST = 'SELECT json FROM messages WHERE chat = ? ORDER BY seq DESC LIMIT 50';
const ROWS = 1000;

const valuesOf = (chat: string, seq: number): [string, number, string] => [
  chat,
  seq,
  JSON.stringify({ id: `m${seq}`, seq, kind: 'text', body: `Message ${seq} `.repeat(8) }),
];
const stepsOf = (chat: string, from: number, count: number) =>
  Array.from({ length: count }, (_, at) => ({ sql: PUT, values: valuesOf(chat, from + at) }));

async function openLayer(name: string): Promise<Db> {
  const db = await sql.open(name);
  await db.exec(KEY);
  await db.exec(TABLE);
  return db;
}

/** The engine without the layer but set up alike, its one statement prepared once. */
async function openBare() {
  const module = await createModule({ wasmBinary: await (await fetch(wasmUrl)).arrayBuffer() });
  const api = SQLite.Factory(module);
  const files = MemoryVFS as unknown as {
    create(name: string, module: unknown): Promise<SQLiteVFS>;
  };
  api.vfs_register(await files.create('bare', module));
  const flags = SQLite.SQLITE_OPEN_CREATE | SQLite.SQLITE_OPEN_READWRITE;
  // The prefix puts encryption on top of the file system registered as `bare`, so the registration
  // has to come first.
  const database = await api.open_v2('bare.db', flags, 'multipleciphers-bare');
  // Order matters: cipher and page size shape how the key is applied, and the key must be set
  // before the table is written. A negative cache size counts KiB, so this one is 16 MiB.
  const settings = [
    "PRAGMA cipher = 'sqlcipher'",
    'PRAGMA page_size = 16384',
    KEY,
    'PRAGMA locking_mode = exclusive',
    'PRAGMA cache_size = -16384',
    'PRAGMA journal_mode = memory',
    TABLE,
  ];
  for (const setting of settings) await api.exec(database, setting);
  // `unscoped` keeps the statement from being finalized with its iterator, so that later rounds
  // can reuse it.
  const statements = api.statements(database, PUT, { unscoped: true });
  const { value: put } = await statements[Symbol.asyncIterator]().next();

  return async (chat: string, from: number) => {
    // One transaction holds all 1,000 rows; otherwise each insert would commit by itself.
    await api.exec(database, 'BEGIN IMMEDIATE');
    for (let seq = from; seq < from + ROWS; seq++) {
      api.bind_collection(put, valuesOf(chat, seq));
      await api.step(put);
      // A statement that has been stepped must be reset before it takes new values.
      await api.reset(put);
    }
    await api.exec(database, 'COMMIT');
  };
}

export const benches: Bench[] = [
  {
    name: '1,000 rows put through the SQL layer against the bare engine',
    limit: 1.3,
    async ratio() {
      const [layer, bare] = await Promise.all([openLayer('put.db'), openBare()]);
      // Each round writes unused `seq` values, such as 2000 to 2999 in round 2, so rows are added
      // and not replaced.
      return ratioOf(
        (round) => layer.atomic(stepsOf('c', round * ROWS, ROWS)),
        (round) => bare('c', round * ROWS),
        61,
        fastestOf,
      );
    },
  },
  {
    name: 'the newest 50 of 100,000 rows against the newest 50 of 1,000',
    limit: 1.5,
    async ratio() {
      const db = await openLayer('newest.db');
      await db.atomic(stepsOf('small', 0, 1000));
      for (let from = 0; from < 100_000; from += 10_000) {
        await db.atomic(stepsOf('large', from, 10_000));
      }
      // Ten queries make up one timed call. Both chats live in the same table, so only their
      // lengths differ.
      const read = (chat: string) => async () => {
        for (let time = 0; time < 10; time++) await db.all(NEWEST, [chat]);
      };
      return ratioOf(read('large'), read('small'));
    },
  },
];
