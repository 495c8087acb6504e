/** Runs the phone's driver on a real SQL engine, behind a mock that behaves like expo-sqlite. */
import * as SQLite from '@journeyapps/wa-sqlite';
import createModule from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs';
import wasmUrl from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm?url';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import { beforeAll, expect, test, vi } from 'vitest';

/** The package's types describe an older form of its file systems. */
const MemoryFiles = MemoryVFS as unknown as {
  create(
    name: string,
    module: unknown,
  ): Promise<SQLiteVFS & { mapNameToFile: Map<string, unknown>; jDelete(path: string): void }>;
};

/**
 * Hoisted, because the `vi.mock` factories run before the ordinary constants of this module exist.
 */
const library = vi.hoisted(() => ({
  openDatabaseAsync: vi.fn(),
  deleteDatabaseAsync: vi.fn(),
  // Replaced in `beforeAll`, once the memory file system exists. The mocks call it through
  // `library`, so they see the replacement.
  names: (): string[] => [],
}));
vi.mock('expo-sqlite', () => library);
vi.mock('expo-file-system', () => {
  // Stands for both directories and files. The "SQLite" folder always exists; a file does when the
  // memory file system holds its name.
  class Entry {
    constructor(
      _folder: object,
      readonly name: string,
    ) {}
    get exists() {
      return this.name === 'SQLite' || library.names().includes(this.name);
    }
    list = () => library.names().map((name) => ({ name }));
  }
  return { Directory: Entry, File: Entry, Paths: {} };
});
/**
 * The full file name picks the phone's driver, where a plain './sql' could lead to the browser's.
 */
const { sql } = await vi.importActual<typeof import('./sql')>('./sql.ts');

beforeAll(async () => {
  const wasmBinary = await (await fetch(wasmUrl)).arrayBuffer();
  const module = await createModule({ wasmBinary });
  const api = SQLite.Factory(module);
  const files = await MemoryFiles.create('memory', module);
  api.vfs_register(files);
  // Names with an open connection, so that deleting one of them can be refused.
  const open = new Set<string>();
  library.names = () => [...files.mapNameToFile.keys()].map((path) => path.slice(1));

  /** One step at a time; a failed run is not reset, and ending the statement reports it again. */
  async function prepare(db: number, source: string) {
    // The phone's driver checks for a cipher with `cipher_version`. This engine is asked for
    // `cipher` instead, as in the browser's driver; other statements pass unchanged.
    const text = source.replace('cipher_version', 'cipher');
    // Takes the first statement only. `unscoped` keeps it alive outside the iterator, so it lasts
    // until `finalizeAsync`.
    const found = await api.statements(db, text, { unscoped: true })[Symbol.asyncIterator]().next();
    const statement: number = found.value;
    const row = () =>
      Object.fromEntries(
        api.column_names(statement).map((name, i) => [name, api.row(statement)[i]]),
      );
    return {
      async executeAsync(values: (string | number | null)[]) {
        // Clears what a failed run left behind, since SQLite refuses to bind values to a statement
        // that is still running. The rejection only repeats the old error.
        await api.reset(statement).catch(() => {});
        api.clear_bindings(statement);
        for (const [i, value] of values.entries()) api.bind(statement, i + 1, value);
        // An INSERT or DELETE is finished by this one step, which the driver relies on when it
        // skips the reset for statements without columns. For a query, the step fetches the first
        // row.
        const first = (await api.step(statement)) === SQLite.SQLITE_ROW ? [row()] : [];
        return {
          changes: api.changes(db),
          resetAsync: () => api.reset(statement),
          async getAllAsync() {
            const rows = first;
            // Without a first row the statement has already finished, and another step would start
            // it again.
            while (rows.length > 0 && (await api.step(statement)) === SQLite.SQLITE_ROW) {
              rows.push(row());
            }
            return rows;
          },
        };
      },
      getColumnNamesAsync: async () => api.column_names(statement),
      async finalizeAsync() {
        // SQLite reports the error of the last failed run here once more. Throwing it shows
        // whether the driver swallows it.
        if ((await api.finalize(statement)) !== SQLite.SQLITE_OK) throw new Error('finalize');
      },
    };
  }

  library.openDatabaseAsync.mockImplementation(async (name: string) => {
    const db = await api.open_v2(`/${name}`, undefined, 'multipleciphers-memory');
    await api.exec(db, `PRAGMA cipher = 'sqlcipher'`);
    open.add(name);
    return {
      execAsync: (text: string) => api.exec(db, text),
      prepareAsync: (text: string) => prepare(db, text),
      async closeAsync() {
        await api.close(db);
        open.delete(name);
      },
    };
  });
  library.deleteDatabaseAsync.mockImplementation(async (name: string) => {
    // An open file can't be deleted, so `sql.remove` succeeds only if it closes the connection
    // first.
    if (open.has(name) || !library.names().includes(name)) throw new Error('cannot delete');
    files.jDelete(`/${name}`);
  });
});

const key = `PRAGMA key = "x'${'a'.repeat(64)}'"`;
const insert = (n: number) => ({ sql: 'INSERT INTO rows VALUES (?, ?)', values: [n, `row ${n}`] });

async function openTable(name: string) {
  const db = await sql.open(name);
  await db.exec(key);
  await db.exec('CREATE TABLE IF NOT EXISTS rows (n INTEGER PRIMARY KEY, text TEXT)');
  return db;
}

test('rows and transactions', async () => {
  const db = await openTable('rows.db');
  await db.atomic([insert(1), insert(2)]);
  // Row 3 is inserted before the duplicate 1 fails, so its absence from the next query proves the
  // rollback.
  await expect(db.atomic([insert(3), insert(1)])).rejects.toThrow('UNIQUE');
  expect(await db.all('SELECT * FROM rows WHERE n > ? ORDER BY n', [0])).toEqual([
    { n: 1, text: 'row 1' },
    { n: 2, text: 'row 2' },
  ]);
  expect(await db.all('SELECT * FROM rows WHERE n > ?', [9])).toEqual([]);
  expect(await db.run('DELETE FROM rows')).toEqual({ changes: 2 });
  await db.close();
  // Only the first "aa" is replaced, which leaves a well-formed key of 64 digits that differs in
  // two. The file was closed above, so this is a new connection and the key is tried on the stored
  // pages.
  await expect((await sql.open('rows.db')).exec(key.replace('aa', 'bb'))).rejects.toThrow();
});

test('after a failed statement others still run and the file still closes', async () => {
  const db = await openTable('failed.db');
  await db.atomic([insert(1)]);
  await expect(db.run(insert(1).sql, insert(1).values)).rejects.toThrow('UNIQUE');
  // 70 different texts overflow the cache of 64 statements. The failed INSERT is among those
  // pushed out, and the error from finalizing it must not reach the unrelated query that runs at
  // that moment.
  for (let n = 0; n < 70; n += 1) expect(await db.all(`SELECT ${n} AS n`)).toEqual([{ n }]);
  // Prepared anew after its eviction, it fails again and is still cached when `close` finalizes
  // it.
  await expect(db.run(insert(1).sql, insert(1).values)).rejects.toThrow('UNIQUE');
  await db.close();
  await sql.remove('failed.db');
  expect(await sql.names()).not.toContain('failed.db');
});

test('every database is closed before a restart', async () => {
  const db = await openTable('open.db');
  // Not awaited: `closeAll` queues behind the transaction, so both rows are written before the
  // file closes.
  const writing = db.atomic([insert(1), insert(2)]);
  await sql.closeAll();
  await writing;
  await expect(db.run('DELETE FROM rows')).rejects.toThrow('closed');
  // The old handle stays closed for good; a new one needs a new connection and the key again.
  const again = await openTable('open.db');
  expect(await again.all('SELECT count(*) AS count FROM rows')).toEqual([{ count: 2 }]);
});
