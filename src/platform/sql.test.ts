/*
 * Exercises the engine through its public handles: round trips, transactions, keys, file names and
 * bound values. `openTable` gives the key before it creates the table, because other statements
 * are refused until then. The tests share one engine and its stored files, so each uses database
 * names of its own.
 */
import { expect, test } from 'vitest';
import { sql } from './sql';

const keyOf = (digit: string) => `PRAGMA key = "x'${digit.repeat(64)}'"`;

async function openTable(name: string) {
  const db = await sql.open(name);
  await db.exec(keyOf('a'));
  await db.exec('CREATE TABLE IF NOT EXISTS rows (n INTEGER PRIMARY KEY, text TEXT, data BLOB)');
  return db;
}

test('values come back as they went in, also after the file was closed', async () => {
  const db = await openTable('values.db');
  // 2 ** 45 + 1 doesn't fit in 32 bits, so the browser's driver binds it as a BigInt. The rows are
  // listed by ascending n, as the query returns them.
  const rows = [
    { n: -1, text: '', data: null },
    { n: 2 ** 45 + 1, text: 'ä 😀 \u0001', data: new Uint8Array([0, 255, 7]) },
  ];
  for (const { n, text, data } of rows) {
    expect(await db.run('INSERT INTO rows VALUES (?, ?, ?)', [n, text, data])).toEqual({
      changes: 1,
    });
  }
  await db.close();
  const again = await openTable('values.db');
  expect(await again.all('SELECT * FROM rows ORDER BY n')).toEqual(rows);
  expect(await again.all('SELECT n FROM rows LIMIT ?', [Number.MAX_SAFE_INTEGER])).toHaveLength(2);
  await again.close();
});

test('a transaction is done whole or not at all, and no read sees half of it', async () => {
  const db = await openTable('atomic.db');
  const insert = (n: number) => ({ sql: 'INSERT INTO rows (n) VALUES (?)', values: [n] });
  const count = async () => (await db.all<{ c: number }>('SELECT count(*) c FROM rows'))[0]!.c;

  // Both calls are queued at once, the transaction first, so the count waits for all three rows.
  const [, during] = await Promise.all([db.atomic([insert(1), insert(2), insert(3)]), count()]);
  expect(during).toBe(3);
  // Row 4 goes in before the duplicate 1 fails. The rollback takes it out again, which is why the
  // count stays 3 and 4 can be inserted below.
  await expect(db.atomic([insert(4), insert(1)])).rejects.toThrow();
  expect(await count()).toBe(3);
  await db.atomic([insert(4)]);
  expect(await count()).toBe(4);
  await db.close();
});

test('nothing runs before the right key is set', async () => {
  const first = await sql.open('keyed.db');
  await expect(first.exec('CREATE TABLE t (a)')).rejects.toThrow('no key yet');
  await first.exec(keyOf('a'));
  await first.exec('CREATE TABLE t (a)');

  // Shares the connection of `first`, already unlocked, so a key is only compared with the one in
  // use. Closing this handle lowers the users from 2 to 1 and leaves `first` working.
  const second = await sql.open('keyed.db');
  await expect(second.exec(keyOf('b'))).rejects.toThrow('another key');
  await second.exec(keyOf('a'));
  expect(await second.all('SELECT * FROM t')).toEqual([]);
  await second.close();
  expect(await first.all('SELECT * FROM t')).toEqual([]);
  await first.close();

  // The last close ended the connection, so this key meets the file itself and fails when a page
  // is read.
  const wrong = await sql.open('keyed.db');
  await expect(wrong.exec(keyOf('b'))).rejects.toThrow();
  await wrong.close();
});

test('files are listed under their own names and removed while open', async () => {
  // Unless escaped, ":" and "/" would be read as parts of a URL, and "%41" would come back as "A".
  const names = ['u:1.db', 'u/2%41.db'];
  const [one, two] = await Promise.all(names.map(openTable));
  expect(await sql.names()).toEqual(expect.arrayContaining(names));
  await sql.remove('u:1.db');
  await sql.remove('never there.db');
  expect(await sql.names()).not.toContain('u:1.db');
  await expect(one!.all('SELECT * FROM rows')).rejects.toThrow('closed');
  expect(await two!.all('SELECT * FROM rows')).toEqual([]);
});

test('a prepared statement takes exactly its values', async () => {
  const db = await openTable('places.db');
  await db.run('INSERT INTO rows (n, text) VALUES (?, ?)', [1, 'secret']);
  // The same SQL text reuses the cached statement, whose second place could otherwise still hold
  // 'secret'.
  await expect(db.run('INSERT INTO rows (n, text) VALUES (?, ?)', [2])).rejects.toThrow('2 values');
  await db.close();
});
