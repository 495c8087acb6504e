/**
 * The part of the SQL engine that phone and browser share: one connection per file, cached prepared
 * statements, and a single queue, because neither engine is re-entrant. A transaction is one queue
 * entry. No statement runs before the key is set.
 */
import type { Bind, Db, SqlEngine, SqlStep } from './sql.types';

export interface Statement {
  /** Both leave the statement ready for the next run, also after a failure. */
  run(values: Bind[]): Promise<{ changes: number }>;
  all(values: Bind[]): Promise<unknown[]>;
  finalize(): Promise<void>;
}

export interface Connection {
  exec(sql: string): Promise<void>;
  prepare(sql: string): Promise<Statement>;
  close(): Promise<void>;
}

export interface SqlDriver {
  connect(name: string): Promise<Connection>;
  /** Run after the key: fails when the engine would write plain pages. */
  checkCipher(connection: Connection): Promise<void>;
  remove(name: string): Promise<void>;
  names(): Promise<string[]>;
}

interface OpenFile {
  connection: Connection;
  /** The statement that gave the key; null while there is none. */
  key: string | null;
  users: number;
  /** By their text, the least recently used first. */
  statements: Map<string, Statement>;
}

const KEPT_STATEMENTS = 64;

function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(work: () => Promise<T>): Promise<T> => {
    const result = last.then(work);
    // The caller gets the error through `result`; the queue just continues.
    last = result.catch(() => {});
    return result;
  };
}

async function prepared(file: OpenFile, sql: string): Promise<Statement> {
  const known = file.statements.get(sql);
  const statement = known ?? (await file.connection.prepare(sql));
  if (known) file.statements.delete(sql);
  file.statements.set(sql, statement);
  if (file.statements.size > KEPT_STATEMENTS) {
    const [oldest] = file.statements;
    file.statements.delete(oldest![0]);
    await oldest![1].finalize();
  }
  return statement;
}

async function closeFile(file: OpenFile): Promise<void> {
  for (const statement of file.statements.values()) await statement.finalize();
  file.statements.clear();
  await file.connection.close();
}

async function transaction(file: OpenFile, steps: SqlStep[]): Promise<void> {
  const run = async ({ sql, values = [] }: SqlStep) => (await prepared(file, sql)).run(values);
  await run({ sql: 'BEGIN IMMEDIATE' });
  try {
    for (const step of steps) await run(step);
    await run({ sql: 'COMMIT' });
  } catch (error) {
    // Some errors roll back by themselves, which makes this fail. The original error is the one to
    // report.
    await run({ sql: 'ROLLBACK' }).catch(() => {});
    throw error;
  }
}

export function createSqlEngine(driver: SqlDriver): SqlEngine {
  const openFiles = new Map<string, OpenFile>();
  const queue = createQueue();

  async function unlock(file: OpenFile, keyStatement: string) {
    if (file.key === keyStatement) return;
    if (file.key !== null) throw new Error('the database is open under another key');
    await file.connection.exec(keyStatement);
    await driver.checkCipher(file.connection);
    // A wrong key only shows when a page is read.
    await file.connection.exec('SELECT count(*) FROM sqlite_master');
    file.key = keyStatement;
  }

  function handle(name: string, file: OpenFile): Db {
    let closed = false;
    const whileOpen = <T>(work: () => Promise<T>) =>
      queue(() => {
        if (closed || openFiles.get(name) !== file) throw new Error('the database is closed');
        return work();
      });
    const whenKeyed = <T>(work: () => Promise<T>) =>
      whileOpen(() => {
        if (file.key === null) throw new Error('the database has no key yet');
        return work();
      });
    return {
      exec: (sql) =>
        /^\s*pragma\s+key\b/i.test(sql)
          ? whileOpen(() => unlock(file, sql))
          : whenKeyed(() => file.connection.exec(sql)),
      run: (sql, values = []) => whenKeyed(async () => (await prepared(file, sql)).run(values)),
      all: <T>(sql: string, values: Bind[] = []) =>
        whenKeyed(async () => (await (await prepared(file, sql)).all(values)) as T[]),
      atomic: (steps) => whenKeyed(() => transaction(file, steps)),
      close: () =>
        queue(async () => {
          if (closed || openFiles.get(name) !== file) return;
          closed = true;
          file.users--;
          if (file.users > 0) return;
          openFiles.delete(name);
          await closeFile(file);
        }),
    };
  }

  return {
    open: (name) =>
      queue(async () => {
        let file = openFiles.get(name);
        if (!file) {
          const connection = await driver.connect(name);
          file = { connection, key: null, users: 0, statements: new Map() };
          openFiles.set(name, file);
        }
        file.users++;
        return handle(name, file);
      }),
    remove: (name) =>
      queue(async () => {
        const file = openFiles.get(name);
        openFiles.delete(name);
        // The file must be deleted even if closing it fails.
        if (file) await closeFile(file).catch(() => {});
        await driver.remove(name);
      }),
    names: () => queue(() => driver.names()),
    closeAll: () =>
      queue(async () => {
        const files = [...openFiles.values()];
        openFiles.clear();
        // One file that fails to close must not keep the others open.
        for (const file of files) await closeFile(file).catch(() => {});
      }),
  };
}
