/**
 * expo-sqlite on the browser's encrypting SQL engine. The pages are kept in memory; an empty file
 * marks each database in the phone's storage, because the app lists that folder.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname } from 'node:path';
import * as SQLite from '@journeyapps/wa-sqlite';
import createModule from '@journeyapps/wa-sqlite/dist/mc-wa-sqlite.mjs';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import { lagged } from '#test/lag';
import { type Host, standIn } from '../harness/standIn';

const WASM = createRequire(import.meta.url).resolve(
  '@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm',
);
const LONGEST_PATH = 512;
const SQL_LAG_SHARE = 0.01;

type Values = Record<string, SQLiteCompatibleType>;
type Engine = Awaited<ReturnType<typeof createEngine>>;

/** The package's types describe an older form of its file systems. */
const MemoryFiles = MemoryVFS as unknown as {
  create(name: string, module: unknown): Promise<SQLiteVFS & { jDelete(path: string): void }>;
};

async function createEngine() {
  const module = await createModule({ wasmBinary: readFileSync(WASM) });
  const api = SQLite.Factory(module);
  const files = await MemoryFiles.create('memory', module);
  files.mxPathname = LONGEST_PATH;
  api.vfs_register(files);
  return { api, files };
}

function createSqliteModule(host: Host, { api, files }: Engine) {
  /** A killed process must not go on writing, so its calls never return. */
  async function whileRunning<T>(work: () => Promise<T>) {
    await lagged(Promise.resolve(), SQL_LAG_SHARE);
    return host.ended.aborted ? new Promise<T>(() => {}) : work();
  }

  const openPaths: string[] = [];

  class NativeDatabase {
    id = 0;

    constructor(private readonly path: string) {
      openPaths.push(path);
    }
    async initAsync() {
      mkdirSync(dirname(this.path), { recursive: true });
      writeFileSync(this.path, '');
      this.id = await api.open_v2(this.path, undefined, 'multipleciphers-memory');
      await api.exec(this.id, `PRAGMA cipher = 'sqlcipher'`);
    }
    execAsync(sql: string) {
      return whileRunning(() => api.exec(this.id, sql));
    }
    closeAsync() {
      openPaths.splice(openPaths.indexOf(this.path), 1);
      return whileRunning(() => api.close(this.id));
    }
    prepareAsync(statement: NativeStatement, sql: string) {
      return whileRunning(async () => {
        // This engine has another name for the pragma that proves there is a cipher.
        const ownSql = sql.replace('cipher_version', 'cipher');
        for await (const id of api.statements(this.id, ownSql, { unscoped: true })) {
          statement.id = id;
          return;
        }
      });
    }
  }

  class NativeStatement {
    id = 0;

    runAsync(database: NativeDatabase, values: Values, blobs: Values) {
      return whileRunning(async () => {
        // A reset repeats the error of the previous run, which has been reported already.
        await api.reset(this.id).catch(() => undefined);
        api.clear_bindings(this.id);
        for (const [index, value] of Object.entries({ ...values, ...blobs })) {
          api.bind(this.id, Number(index) + 1, value);
        }
        const firstRowValues = (await this.stepAsync()) ?? [];
        return { firstRowValues, changes: api.changes(database.id), lastInsertRowId: 0 };
      });
    }
    async stepAsync() {
      if ((await api.step(this.id)) !== SQLite.SQLITE_ROW) return null;
      return api.row(this.id).map((value) => (typeof value === 'bigint' ? Number(value) : value));
    }
    async getAllAsync() {
      const rows = [];
      for (let row = await this.stepAsync(); row; row = await this.stepAsync()) rows.push(row);
      return rows;
    }
    resetAsync = () => api.reset(this.id);
    getColumnNamesAsync = async () => api.column_names(this.id);
    finalizeAsync = () => api.finalize(this.id);
  }

  return {
    NativeDatabase,
    NativeStatement,
    defaultDatabaseDirectory: `${host.storage}/files/SQLite`,
    async deleteDatabaseAsync(path: string) {
      if (openPaths.includes(path)) throw new Error(`Unable to delete the open database '${path}'`);
      rmSync(path);
      files.jDelete(path);
    },
  };
}

export const sqlite = standIn({
  state: createEngine,
  install: (host, engine) => ({ expo: { ExpoSQLite: createSqliteModule(host, engine) } }),
});
