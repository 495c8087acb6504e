/**
 * Opens, keys and wipes the encrypted database file of one user on one server. All store objects
 * for a file share one connection and one write queue. A key is saved as the file's key only after
 * the file has opened with it.
 */

import type { UserId } from '#/base/ids';
import { createSerial } from '#/base/serial';
import { scopedName, secureNamePart } from '#/base/serverList';
import { toHex } from '#/crypto/bytes';
import { randomBytes } from '#/crypto/primitives';
import { secureStore } from '#/platform/secureStore';
import { sql } from '#/platform/sql';
import type { Db } from '#/platform/sql.types';

/**
 * Media that are not encrypted with their chat's key. They have an index, because without one a
 * query would have to read every attachment.
 */
export const IS_PLAIN_MEDIA = `substr(data, 1, 4) <> CAST('QMK1' AS BLOB)`;

const SETTINGS = [
  'PRAGMA secure_delete = ON',
  `CREATE TABLE IF NOT EXISTS messages (
    chat_id TEXT NOT NULL, seq INTEGER NOT NULL, id TEXT NOT NULL,
    created_at INTEGER NOT NULL, json TEXT NOT NULL, PRIMARY KEY (chat_id, seq))`,
  'CREATE INDEX IF NOT EXISTS messages_by_id ON messages (chat_id, id)',
  'CREATE TABLE IF NOT EXISTS kv (k TEXT PRIMARY KEY NOT NULL, v TEXT NOT NULL)',
  `CREATE TABLE IF NOT EXISTS media (
    media_id TEXT PRIMARY KEY NOT NULL, chat_id TEXT NOT NULL, seq INTEGER NOT NULL,
    created_at INTEGER NOT NULL, mime TEXT NOT NULL, data BLOB NOT NULL)`,
  'CREATE INDEX IF NOT EXISTS media_by_message ON media (chat_id, seq)',
  `CREATE INDEX IF NOT EXISTS plain_media ON media (chat_id) WHERE ${IS_PLAIN_MEDIA}`,
];

export interface DatabaseFile {
  /** For reads, which don't wait in the write queue. */
  db(): Promise<Db>;
  /** One write after another. */
  write<T>(work: (db: Db) => Promise<T>): Promise<T>;
  /** Deletes the file and its key, and rejects if either still exists afterwards. */
  wipe(): Promise<void>;
}

const cannotOpen = () => new Error('local store cannot be opened');

/** This is the only SQL with an interpolated value, so the key must be strictly hex digits. */
function keyStatement(key: string): string {
  if (!/^[0-9a-f]{64}$/.test(key)) throw cannotOpen();
  return `PRAGMA key = "x'${key}'"`;
}

async function unlock(db: Db, key: string, isNew: boolean) {
  try {
    await db.exec(keyStatement(key));
    // Makes the file shrink when something is deleted. SQLite accepts this only before the first
    // table. In an existing file it would be a write, and a full phone could not open its store.
    if (isNew) await db.exec('PRAGMA auto_vacuum = FULL');
    for (const statement of SETTINGS) await db.exec(statement);
  } catch {
    throw cannotOpen();
  }
}

function createDatabaseFile(fileName: string, keyName: string): DatabaseFile {
  const stagedName = `${keyName}.new`;
  const inTurn = createSerial();
  let opening: Promise<Db> | null = null;
  let wiping: Promise<void> | null = null;

  async function stagedKey(): Promise<string> {
    const staged = await secureStore.get(stagedName);
    if (staged) return staged;
    const key = toHex(randomBytes(32));
    await secureStore.set(stagedName, key);
    return key;
  }

  async function open(): Promise<Db> {
    const stored = await secureStore.get(keyName);
    const key = stored || (await stagedKey());
    const db = await sql.open(fileName);
    try {
      await unlock(db, key, !stored);
      if (!stored) await secureStore.set(keyName, key);
    } catch (error) {
      // The original error is the one to report.
      await db.close().catch(() => {});
      throw error;
    }
    // A leftover staged key is harmless, because the saved key takes precedence.
    if (!stored) await secureStore.delete(stagedName).catch(() => {});
    return db;
  }

  function db(): Promise<Db> {
    if (opening) return opening;
    // Wait for a running wipe, or the new file would get the old key.
    // A failed wipe is reported to its own caller.
    const begun: Promise<Db> = (wiping ?? Promise.resolve())
      .catch(() => {})
      .then(open)
      .catch((error) => {
        if (opening === begun) opening = null;
        throw error;
      });
    opening = begun;
    return begun;
  }

  async function erase() {
    const open = opening;
    opening = null;
    // Try every step even if one fails. The check afterwards reports whatever is left.
    await open?.then((db) => db.close()).catch(() => {});
    await sql.remove(fileName).catch(() => {});
    for (const name of [keyName, stagedName]) await secureStore.delete(name).catch(() => {});

    const hasFile = (await sql.names()).includes(fileName);
    const keys = [await secureStore.get(keyName), await secureStore.get(stagedName)];
    if (hasFile || keys.some(Boolean)) throw new Error('local store was not erased');
  }

  return {
    db,
    write: (work) => inTurn(async () => work(await db())),
    wipe: () =>
      inTurn(async () => {
        wiping = erase();
        try {
          await wiping;
        } finally {
          wiping = null;
        }
      }),
  };
}

/** Used for a user id that can't be a file name. Nothing is ever stored for such an id. */
const NO_FILE: DatabaseFile = {
  db: async () => {
    throw cannotOpen();
  },
  write: async () => {
    throw cannotOpen();
  },
  wipe: async () => {},
};

const files = new Map<string, DatabaseFile>();

export function databaseFile(userId: UserId, scope: string): DatabaseFile {
  if (userId.includes('/')) return NO_FILE;
  const fileName = `${scopedName(`qm-local-${userId}`, scope)}.db`;
  const keyName = scopedName(`qm-dbkey-${secureNamePart(userId)}`, scope);
  const file = files.get(fileName) ?? createDatabaseFile(fileName, keyName);
  files.set(fileName, file);
  return file;
}
