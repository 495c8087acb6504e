/** Encrypted SQL on the phone. The databases are in the "SQLite" folder of the documents. */
import { Directory, File, Paths } from 'expo-file-system';
import { deleteDatabaseAsync, openDatabaseAsync, type SQLiteDatabase } from 'expo-sqlite';
import type { SqlEngine } from './sql.types';
import { createSqlEngine, type SqlDriver, type Statement } from './sqlEngine';

const folder = () => new Directory(Paths.document, 'SQLite');

async function prepare(database: SQLiteDatabase, sql: string): Promise<Statement> {
  const statement = await database.prepareAsync(sql);
  // A statement without columns finishes in its first step, so the native call to reset it is
  // saved.
  const hasRows = (await statement.getColumnNamesAsync()).length > 0;
  return {
    async run(values) {
      const result = await statement.executeAsync(values);
      if (hasRows) await result.resetAsync();
      return { changes: result.changes };
    },
    async all(values) {
      const result = await statement.executeAsync(values);
      try {
        return await result.getAllAsync();
      } finally {
        await result.resetAsync();
      }
    },
    // Finalizing always frees the statement; a rejection only repeats the error of its last run.
    finalize: () => statement.finalizeAsync().catch(() => {}),
  };
}

const driver: SqlDriver = {
  async connect(name) {
    const database = await openDatabaseAsync(name);
    return {
      exec: (sql) => database.execAsync(sql),
      prepare: (sql) => prepare(database, sql),
      close: () => database.closeAsync(),
    };
  },
  async checkCipher(connection) {
    const statement = await connection.prepare('PRAGMA cipher_version');
    const [row] = await statement.all([]);
    await statement.finalize();
    if (!row) throw new Error('the SQL engine has no cipher');
  },
  async remove(name) {
    if (new File(folder(), name).exists) await deleteDatabaseAsync(name);
  },
  async names() {
    if (!folder().exists) return [];
    return folder()
      .list()
      .map((entry) => entry.name)
      .filter((name) => !/-(journal|wal|shm)$/.test(name));
  },
};

export const sql: SqlEngine = createSqlEngine(driver);
