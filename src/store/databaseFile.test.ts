/** Uses IndexedDB-backed files, as in the browser, so that the database survives a restart. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

/**
 * Grants each lock at once by calling the last argument, which is the callback.
 */
const locks = { request: (...args: unknown[]) => (args.at(-1) as (lock: object) => unknown)({}) };

beforeAll(() => {
  vi.stubGlobal('navigator', { locks });
});
afterAll(() => vi.unstubAllGlobals());

/** Simulates a restart: only what was persisted remains. */
async function start() {
  // Clears the module registry, so the imports below build new modules without the open
  // connections and cached keys of the previous run. They must be dynamic and come after this
  // line.
  vi.resetModules();
  const { secureStore } = await import('#/platform/secureStore');
  const { sql } = await import('#/platform/sql');
  const { openLocalStore } = await import('./openLocalStore');
  return { secureStore, sql, store: openLocalStore('u1') };
}

const secret = 'Kata rahasia yang tidak boleh terbaca';
const row = (seq: number) => ({
  id: `m${seq}`,
  conversationId: 'c1',
  seq,
  senderId: 'u2',
  kind: 'text' as const,
  body: secret,
  createdAt: '2025-01-31T08:00:00.000Z',
});

/**
 * Reads the stored blocks straight from IndexedDB, past the SQL layer. Latin-1 turns each byte
 * into one character, so the result can be searched for text and compared exactly.
 */
async function rawBytes(): Promise<string> {
  const database = await new Promise<IDBDatabase>((resolve) => {
    const request = indexedDB.open('quelmor-sql');
    request.onsuccess = () => resolve(request.result);
  });
  const blocks = await new Promise<{ path: string; data: Uint8Array }[]>((resolve) => {
    const request = database.transaction('blocks').objectStore('blocks').getAll();
    request.onsuccess = () => resolve(request.result);
  });
  database.close();
  return blocks.map(({ data }) => Buffer.from(data).toString('latin1')).join('');
}

beforeEach(async () => {
  const { store } = await start();
  await store.wipe();
});

test('the file contains no plain text of messages, media or metadata', async () => {
  const { store } = await start();
  await store.put('c1', [row(1)]);
  await store.setMeta('note', secret);
  const bytes = new TextEncoder().encode(secret);
  const media = { mediaId: 'f1', seq: 1, createdAt: row(1).createdAt, mime: 'text/plain', bytes };
  await store.putMedia('c1', media);
  const raw = await rawBytes();
  // Without this, an empty read would pass the checks below.
  expect(raw.length).toBeGreaterThan(4096);
  for (const plain of ['rahasia', 'SQLite format', 'CREATE TABLE', 'text/plain']) {
    expect(raw).not.toContain(plain);
  }
  // Shows that the text was really stored and can be read back after a restart.
  expect(await (await start()).store.list('c1')).toEqual([row(1)]);
});

test('opening an existing file writes nothing, so that a full phone can open it', async () => {
  await (await start()).store.put('c1', [row(1)]);
  const raw = await rawBytes();
  expect(await (await start()).store.list('c1')).toEqual([row(1)]);
  // Comparing to a boolean keeps a failure from printing the whole file.
  expect((await rawBytes()) === raw).toBe(true);
});

/** Simulates a crash at the nth write to the secure store or opening of the file. */
function endAt(step: number) {
  // One counter is shared by all guarded functions, so steps are counted across them in call
  // order. With `step` 2, the first call works and the second fails, either before its work or,
  // with `isAfter`, once it is done. Every later guarded call fails as well, as in a process that
  // has ended.
  let left = step;
  const guard = <T extends object>(target: T, name: keyof T, isAfter: boolean) => {
    const original = (target[name] as (...args: unknown[]) => Promise<unknown>).bind(target);
    vi.spyOn(target, name as never).mockImplementation((async (...args: unknown[]) => {
      left -= 1;
      if (left < 0 || (left === 0 && !isAfter)) throw new Error('the process ended');
      const result = await original(...args);
      if (left === 0) throw new Error('the process ended');
      return result;
    }) as never);
  };
  return guard;
}

test.each([false, true])('opening recovers from a crash at any step (%s)', async (isAfter) => {
  // A first opening makes four guarded calls: it saves the staged key, opens the file, saves the
  // key as the file's own and deletes the staged one.
  for (let step = 1; step <= 4; step += 1) {
    const app = await start();
    const guard = endAt(step);
    guard(app.secureStore, 'set', isAfter);
    guard(app.secureStore, 'delete', isAfter);
    guard(app.sql, 'open', isAfter);
    const isConfirmed = await app.store.put('c1', [row(step)]).then(
      () => true,
      () => false,
    );
    const { store } = await start();
    // A confirmed write must survive the crash, and one that was reported as failed must leave
    // nothing.
    expect(await store.list('c1')).toEqual(isConfirmed ? [row(step)] : []);
    await store.put('c1', [row(9)]);
    expect((await (await start()).store.list('c1')).at(-1)).toEqual(row(9));
    // The next step needs a first opening again, without file or key.
    await store.wipe();
  }
});

test('a file under another key stays as it is, and is not opened', async () => {
  const first = await start();
  await first.store.put('c1', [row(1)]);
  const key = await first.secureStore.get('qm-dbkey-u1');
  // Well-formed, but not the key of this file.
  await first.secureStore.set('qm-dbkey-u1', 'f'.repeat(64));
  const { store, secureStore } = await start();
  // The second attempt shows that the first failure replaced neither the file nor the key.
  for (let i = 0; i < 2; i += 1) {
    await expect(store.list('c1')).rejects.toThrow('local store cannot be opened');
  }
  // Still 64 characters, but the quotes are not hex digits, so the key is refused before it gets
  // into an SQL statement.
  await secureStore.set('qm-dbkey-u1', `${key!.slice(2)}'"`);
  await expect(store.list('c1')).rejects.toThrow('local store cannot be opened');
  // The same store object recovers, because a failed opening is forgotten and the next call starts
  // a new one.
  await secureStore.set('qm-dbkey-u1', key!);
  expect(await store.list('c1')).toEqual([row(1)]);
});

test('an unreadable secure store does not cause a new key to be made', async () => {
  await (await start()).store.put('c1', [row(1)]);
  const { store, secureStore } = await start();
  // Fails only once. If the error were taken for a missing key, a new one would be made and the
  // row could not be read afterwards.
  vi.spyOn(secureStore, 'get').mockRejectedValueOnce(new Error('locked'));
  await expect(store.list('c1')).rejects.toThrow('locked');
  expect(await store.list('c1')).toEqual([row(1)]);
});

test('a wipe takes file and key, and a read meanwhile gets a new file', async () => {
  const { store, secureStore, sql } = await start();
  await store.put('c1', [row(1)]);
  const key = await secureStore.get('qm-dbkey-u1');
  const wiped = store.wipe();
  const { openLocalStore } = await import('./openLocalStore');
  // Belongs to the same user, so it shares the file, its connection and its write queue with
  // `store`.
  const other = openLocalStore('u1');
  await wiped;
  expect(await secureStore.get('qm-dbkey-u1')).toBeNull();
  expect(await sql.names()).toEqual([]);
  expect(await other.list('c1')).toEqual([]);
  expect(await secureStore.get('qm-dbkey-u1')).not.toBe(key);

  // The wipe ignores the failed removal at first, then finds the file still listed and rejects.
  vi.spyOn(sql, 'remove').mockRejectedValue(new Error('busy'));
  await expect(store.wipe()).rejects.toThrow('local store was not erased');
});

test('a wipe cut off at any step leaves a store that works', async () => {
  // A wipe removes the file first and then the key. Cut off at step 1, both remain and the row is
  // still readable. At step 2 only the key remains, and the next opening uses it for a new, empty
  // file.
  for (let step = 1; step <= 2; step += 1) {
    const app = await start();
    await app.store.put('c1', [row(1)]);
    const guard = endAt(step);
    guard(app.sql, 'remove', false);
    guard(app.secureStore, 'delete', false);
    await expect(app.store.wipe()).rejects.toThrow();
    const { store } = await start();
    expect(await store.list('c1')).toEqual(step === 1 ? [row(1)] : []);
    await store.put('c1', [row(2)]);
    expect(await (await start()).store.maxSeq('c1')).toBe(2);
    await store.wipe();
  }
});

test('an opening that starts during a wipe does not use the old key', async () => {
  const { store, secureStore, sql } = await start();
  await store.put('c1', [row(1)]);
  const key = await secureStore.get('qm-dbkey-u1');
  const remove = sql.remove;
  let reading: Promise<unknown> | undefined;
  // The file is gone here but its key is not yet deleted, which is the moment when a read could
  // pick up the old key. The read must not be awaited inside this function: it waits for the wipe,
  // which waits for this removal. The 20 milliseconds give it time to go wrong if it did not wait.
  vi.spyOn(sql, 'remove').mockImplementationOnce(async (name) => {
    await remove(name);
    reading = store.list('c1');
    await new Promise((resolve) => setTimeout(resolve, 20));
  });
  await store.wipe();
  expect(await reading).toEqual([]);
  expect(await secureStore.get('qm-dbkey-u1')).not.toBe(key);
});

test('a user id that names no file stores nothing', async () => {
  const { openLocalStore } = await import('./openLocalStore');
  const store = openLocalStore('a/b');
  await expect(store.getMeta('x')).rejects.toThrow('local store cannot be opened');
  // Resolves, because there is nothing to erase for such an id.
  await store.wipe();
});
