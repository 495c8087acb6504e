/**
 * Encrypted SQL in the browser, its pages kept in the browser's database. Unit tests have no web
 * locks, and keep them in memory.
 */
import * as SQLite from '@journeyapps/wa-sqlite';
import createModule from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs';
import wasmUrl from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm?url';
import { IDBBatchAtomicVFS } from '@journeyapps/wa-sqlite/src/examples/IDBBatchAtomicVFS.js';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import type { Bind, SqlEngine } from './sql.types';
import { type Connection, createSqlEngine, type SqlDriver, type Statement } from './sqlEngine';

const FILE_SYSTEM = 'quelmor-sql';
/** The file systems' own limit of 64 is too short for a user id with a server's id behind it. */
const LONGEST_PATH = 512;
const CACHE_KIB = 16 * 1024;

type Api = ReturnType<typeof SQLite.Factory>;
/** The package's types describe an older form of its file systems. */
interface FileSystemClass<Extra> {
  create(
    name: string,
    module: unknown,
  ): Promise<SQLiteVFS & { jDelete(path: string, syncFolder: number): unknown } & Extra>;
}
const BrowserFiles = IDBBatchAtomicVFS as unknown as FileSystemClass<object>;
const MemoryFiles = MemoryVFS as unknown as FileSystemClass<{
  mapNameToFile: Map<string, unknown>;
}>;

interface Engine {
  api: Api;
  /** The names of all stored files. */
  paths(): Promise<string[]>;
  delete(path: string): Promise<unknown>;
}

/** The file system parses names as URLs, so "a:b" would lose its "a:". */
const pathOf = (name: string) => `/${encodeURIComponent(name)}`;
const nameOf = (path: string) => decodeURIComponent(path.slice(1));

async function storedPaths(): Promise<string[]> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(FILE_SYSTEM);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  try {
    return await new Promise((resolve, reject) => {
      const request = database.transaction('metadata').objectStore('metadata').getAllKeys();
      request.onsuccess = () => resolve(request.result.map(String));
      request.onerror = () => reject(request.error);
    });
  } finally {
    database.close();
  }
}

async function startEngine(): Promise<Engine> {
  const wasmBinary = await (await fetch(wasmUrl)).arrayBuffer();
  const module = await createModule({ wasmBinary });
  const api = SQLite.Factory(module);
  if (globalThis.navigator?.locks) {
    const system = await BrowserFiles.create(FILE_SYSTEM, module);
    system.mxPathname = LONGEST_PATH;
    api.vfs_register(system);
    return { api, paths: storedPaths, delete: async (path) => system.jDelete(path, 1) };
  }
  const system = await MemoryFiles.create(FILE_SYSTEM, module);
  system.mxPathname = LONGEST_PATH;
  api.vfs_register(system);
  return {
    api,
    paths: async () => [...system.mapNameToFile.keys()],
    delete: async (path) => system.jDelete(path, 1),
  };
}

let starting: Promise<Engine> | null = null;

function engine(): Promise<Engine> {
  starting ??= startEngine().catch((error) => {
    starting = null;
    throw error;
  });
  return starting;
}

/** Whole numbers beyond 32 bits would be bound as fractions. */
const bindable = (value: Bind) =>
  typeof value === 'number' && Number.isSafeInteger(value) && value !== (value | 0)
    ? BigInt(value)
    : value;

async function prepare(api: Api, database: number, sql: string): Promise<Statement> {
  let statement = 0;
  for await (const one of api.statements(database, sql, { unscoped: true })) {
    statement = one;
    break;
  }
  if (statement === 0) throw new Error('no statement');
  const places = api.bind_parameter_count(statement);
  const columns = api.column_names(statement);

  // A failed reset only repeats the error of the step, which the caller already gets.
  const reset = () => api.reset(statement).catch(() => {});
  const bind = (values: Bind[]) => {
    // A missing value would keep the one of the last run.
    if (values.length !== places)
      throw new Error(`${places} values wanted, ${values.length} given`);
    for (let at = 0; at < places; at++) api.bind(statement, at + 1, bindable(values[at]!));
  };
  return {
    async run(values) {
      bind(values);
      try {
        while ((await api.step(statement)) === SQLite.SQLITE_ROW);
        return { changes: api.changes(database) };
      } finally {
        await reset();
      }
    },
    async all(values) {
      bind(values);
      const rows: unknown[] = [];
      try {
        while ((await api.step(statement)) === SQLite.SQLITE_ROW) {
          const row = api.row(statement);
          rows.push(Object.fromEntries(columns.map((column, at) => [column, row[at]])));
        }
        return rows;
      } finally {
        await reset();
      }
    },
    finalize: async () => void (await api.finalize(statement)),
  };
}

const driver: SqlDriver = {
  async connect(name): Promise<Connection> {
    const { api } = await engine();
    const flags = SQLite.SQLITE_OPEN_CREATE | SQLite.SQLITE_OPEN_READWRITE;
    const database = await api.open_v2(pathOf(name), flags, `multipleciphers-${FILE_SYSTEM}`);
    await api.exec(database, `PRAGMA cipher = 'sqlcipher'`);
    // Each page costs an IndexedDB request, so larger pages are faster. An existing file rejects
    // this and keeps its page size.
    await api.exec(database, 'PRAGMA page_size = 16384').catch(() => {});
    return {
      exec: async (sql) => void (await api.exec(database, sql)),
      prepare: (sql) => prepare(api, database, sql),
      close: async () => void (await api.close(database)),
    };
  },
  async checkCipher(connection) {
    const statement = await connection.prepare('PRAGMA cipher');
    const [row] = await statement.all([]);
    await statement.finalize();
    if (!row) throw new Error('the SQL engine has no cipher');
    // Keeps pages in memory between reads, 13 times faster; nobody else may open the file then.
    await connection.exec('PRAGMA locking_mode = exclusive');
    await connection.exec(`PRAGMA cache_size = -${CACHE_KIB}`);
    // The file system makes transactions atomic by itself. A journal file would be wasted work, and
    // breaks when a transaction outgrows the page cache.
    await connection.exec('PRAGMA journal_mode = memory');
  },
  async remove(name) {
    const system = await engine();
    for (const end of ['', '-journal', '-wal']) await system.delete(pathOf(name) + end);
  },
  async names() {
    const paths = await (await engine()).paths();
    return paths.filter((path) => !/-(journal|wal)$/.test(path)).map(nameOf);
  },
};

export const sql: SqlEngine = createSqlEngine(driver);
