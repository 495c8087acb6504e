/*
 * Tests the browser's storage modules directly, on a bare page that puts them on `window`, without
 * the app around them. Code passed to `evaluate` runs in that page, so it sees nothing of this
 * file except what is handed over as an argument. The tests write, reload to drop everything held
 * in memory, and read again. In each of them `preloadPlatform` has to finish before the modules
 * are used, and a database gets its key before any other statement.
 */
import type { Page } from '@playwright/test';
import type {} from './platformPage';
import { expect, test } from './support/fixtures';

const PAGE = '/e2e/platform.html';
const WORDS = 'meet me at the harbour';

async function openPage(page: Page) {
  await page.goto(PAGE);
  await page.waitForFunction(() => window.platform);
}

/** Everything that the page's databases hold, decoded as Latin-1 so that it can be searched. */
const storedBytes = (page: Page) =>
  page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    // Goes down through nested objects and arrays and joins what it finds. Binary values are
    // caught first, because `Object.values` would turn a byte array into a list of numbers, in
    // which no word could be found.
    const collect = (value: unknown): string => {
      if (value instanceof ArrayBuffer) return collect(new Uint8Array(value));
      if (value instanceof Uint8Array) return new TextDecoder('latin1').decode(value);
      if (typeof value !== 'object' || value === null) return String(value);
      return Object.values(value).map(collect).join('\n');
    };
    const found: Record<string, string> = {};
    for (const { name } of await indexedDB.databases()) {
      const database = await answer(indexedDB.open(name!));
      for (const store of database.objectStoreNames) {
        const values = await answer(database.transaction(store).objectStore(store).getAll());
        // The keys have the form database, slash, store. The encryption test looks up two of them
        // by name.
        found[`${name}/${store}`] = values.map(collect).join('\n');
      }
      database.close();
    }
    return found;
  });

test('secrets and rows survive a reload and are stored encrypted', async ({ page }) => {
  await openPage(page);
  await page.evaluate(async (words) => {
    const { files, preloadPlatform, secureStore, sql } = window.platform;
    await preloadPlatform();
    await secureStore.set('qm-test', words);
    await files.writeText('documents', 'list.json', '[1]');
    const db = await sql.open('u:1.db');
    await db.exec(`PRAGMA key = "x'${'5c'.repeat(32)}'"`);
    await db.exec('CREATE TABLE rows (n INTEGER PRIMARY KEY, text TEXT)');
    // `n` runs from 0 to 499, so the row read back after the reload ends in 499.
    const steps = Array.from({ length: 500 }, (_, n) => ({
      sql: 'INSERT INTO rows VALUES (?, ?)',
      values: [n, `${words} ${n}`],
    }));
    await db.atomic(steps);
  }, WORDS);

  await page.reload();
  await page.waitForFunction(() => window.platform);
  const read = await page.evaluate(async () => {
    const { files, preloadPlatform, secureStore, sql } = window.platform;
    await preloadPlatform();
    const db = await sql.open('u:1.db');
    // The key is not kept with the database. It has to be the same as before the reload, or the
    // rows could not be read.
    await db.exec(`PRAGMA key = "x'${'5c'.repeat(32)}'"`);
    return {
      secret: secureStore.getSync('qm-test'),
      list: files.readTextSync('documents', 'list.json'),
      names: await sql.names(),
      last: await db.all('SELECT text FROM rows ORDER BY n DESC LIMIT 1'),
    };
  });
  expect(read).toEqual({
    secret: WORDS,
    list: '[1]',
    names: ['u:1.db'],
    last: [{ text: `${WORDS} 499` }],
  });

  const stored = await storedBytes(page);
  // These two lengths show that there is something to search. With empty stores the checks for
  // missing text below would pass without proving anything.
  expect(stored['quelmor-sql/blocks']!.length).toBeGreaterThan(16_000);
  expect(stored['quelmor/secrets']!.length).toBeGreaterThan(WORDS.length);
  const everything = Object.values(stored).join('\n');
  expect(everything).not.toContain('harbour');
  // An unencrypted SQLite file begins with these words.
  expect(everything).not.toContain('SQLite format 3');
});

test('a transaction larger than the page cache is atomic', async ({ page }) => {
  await openPage(page);
  const key = `PRAGMA key = "x'${'5c'.repeat(32)}'"`;
  const failure = await page.evaluate(async (keyStatement) => {
    const { preloadPlatform, sql } = window.platform;
    await preloadPlatform();
    const db = await sql.open('large.db');
    await db.exec(keyStatement);
    await db.exec('CREATE TABLE files (n INTEGER PRIMARY KEY, bytes BLOB)');
    const put = (n: number) => ({
      sql: 'INSERT INTO files VALUES (?, randomblob(1000000))',
      values: [n],
    });
    const numbers = Array.from({ length: 20 }, (_, n) => n);
    // 20 rows of 1,000,000 random bytes are about 20 MB.
    await db.atomic(numbers.map(put));
    const change = 'UPDATE files SET bytes = randomblob(1000000) WHERE n < ?';
    for (const below of [5, 20, 20]) await db.run(change, [below]);
    // Writes rows 100 to 119 and then row 0, which exists already. The last step breaks the
    // primary key when some 20 MB have been written, so all of that has to be undone.
    // `catch(String)` turns the expected error into text that can leave the page.
    return db.atomic([...numbers.map((n) => put(100 + n)), put(0)]).catch(String);
  }, key);
  expect(failure).toContain('UNIQUE');

  await page.reload();
  await page.waitForFunction(() => window.platform);
  const read = await page.evaluate(async (keyStatement) => {
    const { preloadPlatform, sql } = window.platform;
    await preloadPlatform();
    const db = await sql.open('large.db');
    await db.exec(keyStatement);
    const [files] = await db.all('SELECT count(*) AS count, max(n) AS last FROM files');
    return [files, ...(await db.all('PRAGMA integrity_check'))];
  }, key);
  // Had any of the new rows survived, `last` would be 100 or more.
  expect(read).toEqual([{ count: 20, last: 19 }, { integrity_check: 'ok' }]);
});

test('a second window reports that it is waiting, and waits until the first has closed', async ({
  context,
  page,
}) => {
  await openPage(page);
  await page.evaluate(() => window.platform.preloadPlatform());

  const second = await context.newPage();
  await openPage(second);
  // The promise is deliberately not returned. It settles once the first window has closed, so
  // waiting for it here would hang the test. The page's text records the progress instead.
  await second.evaluate(() => {
    const note = (text: string) => document.body.append(text);
    void window.platform.preloadPlatform(() => note('waiting ')).then(() => note('loaded'));
  });
  await expect(second.locator('body')).toHaveText('waiting');
  await page.close();
  await expect(second.locator('body')).toHaveText('waiting loaded');
});
