/**
 * The encrypted SQL engine. `PRAGMA key` is the first statement ever sent on a connection and the
 * only one with a spliced value; everything else is bound.
 */
export type Bind = string | number | null | Uint8Array;

export interface SqlStep {
  sql: string;
  values?: Bind[];
}

export interface Db {
  exec(sql: string): Promise<void>;
  run(sql: string, values?: Bind[]): Promise<{ changes: number }>;
  all<T>(sql: string, values?: Bind[]): Promise<T[]>;
  /** Runs the steps in one transaction; no read sees them half done. */
  atomic(steps: SqlStep[]): Promise<void>;
  close(): Promise<void>;
}

export interface SqlEngine {
  open(name: string): Promise<Db>;
  /** Deletes the database file; succeeds if it doesn't exist. */
  remove(name: string): Promise<void>;
  /** Names of the database files that exist. */
  names(): Promise<string[]>;
  /** Closes every database after the queued work. Existing handles reject from then on. */
  closeAll(): Promise<void>;
}
