/*
 * Checks what the store of one user keeps, finds and deletes, with sealing and overwriting
 * switched on and off. `store` follows the saved erase options, while `written` reaches the same
 * database without opening what is sealed, so a test can see what really lies there. Some tests
 * wrap `written` in a store of their own, to fix the options or to watch or break single calls.
 * The database is shared and therefore wiped before each test; the saved options are separate, and
 * are set by the tests that depend on them.
 */
import { SQLITE_FULL } from '@journeyapps/wa-sqlite';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { encodeFilePayload } from '#/crypto/filePayload';
import type { KeptMessage } from '#/model/records';
import { chatKeyring } from './chatKeyring';
import { openMedia, openMsg } from './chatSeal';
import { databaseFile } from './databaseFile';
import { databaseStore } from './databaseStore';
import { erasableStore } from './erasableStore';
import { setEraseOptions } from './eraseOptions';
import { openLocalStore } from './openLocalStore';
import type { LocalStore } from './types';
import vector from './vectors/chatSeal.json';

/**
 * The sequence number counts as seconds after 08:00 UTC, so order by number and order by time
 * agree.
 */
const at = (seq: number) => new Date(Date.UTC(2025, 0, 31, 8, 0, seq)).toISOString();
const row = (seq: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  seq,
  senderId: 'u2',
  kind: 'text',
  body: `text ${seq}`,
  createdAt: at(seq),
  ...more,
});
const media = (mediaId: string, seq: number, bytes = Uint8Array.of(1, 2, 3)) => ({
  mediaId,
  seq,
  createdAt: at(seq),
  mime: 'image/png',
  bytes,
});
const seqs = (rows: KeptMessage[]) => rows.map(({ seq }) => seq);

const store = openLocalStore('u1');
/** The raw store, which returns rows and media without decrypting them. */
const written = databaseStore('u1', '');
const keyring = chatKeyring('u1');

beforeEach(() => store.wipe());

describe.each([
  { keys: false, overwrite: false },
  { keys: true, overwrite: true },
])('with the erase options %o', (options) => {
  beforeEach(() => setEraseOptions(options));

  test('pages of rows, replaced by sequence number', async () => {
    await store.put(
      'c1',
      [5, 1, 3, 2, 4].map((seq) => row(seq)),
    );
    await store.put('c2', [row(9)]);
    await store.put('c1', [row(3, { id: 'other', body: 'new' })]);
    expect(seqs(await store.list('c1'))).toEqual([1, 2, 3, 4, 5]);
    expect(seqs(await store.list('c1', 2, 4))).toEqual([2, 3]);
    expect((await store.list('c1', 1, 4))[0]).toEqual(row(3, { id: 'other', body: 'new' }));
    // A bound of 0 is a bound with nothing below it, not a missing one that would give the newest
    // page.
    expect(await store.list('c1', 10, 0)).toEqual([]);
    expect([await store.maxSeq('c1'), await store.maxSeq('none')]).toEqual([5, 0]);
  });

  test('a message goes with its media; pruning counts messages', async () => {
    await store.put(
      'c1',
      [1, 2, 3, 4].map((seq) => row(seq)),
    );
    for (const seq of [1, 2, 3]) await store.putMedia('c1', media(`f${seq}`, seq));
    await store.removeById('c1', 'm3');
    expect(await store.hasMedia('f3')).toBe(false);
    // `m1` alone is older than second 2, as a message at the limit itself is kept. Its attachment
    // `f1` goes along but is not counted.
    expect(await store.pruneBefore('c1', at(2))).toBe(1);
    expect(seqs(await store.list('c1'))).toEqual([2, 4]);
    expect(await store.getMedia('f1')).toBeNull();
    expect(await store.getMedia('f2')).toEqual({ mime: 'image/png', bytes: media('', 0).bytes });
    expect(await store.usage()).toMatchObject({ messages: 2, attachments: 1 });
    expect(await store.mediaOf('c1')).toEqual([
      { mediaId: 'f2', seq: 2, createdAt: at(2), mime: 'image/png' },
    ]);
  });

  test('one attachment is removed, and its neighbours stay', async () => {
    for (const id of ['f1', 'f2']) await store.putMedia('c1', media(id, 0));
    await store.removeAttachment('c1', 'f1');
    expect(await Promise.all(['f1', 'f2'].map(store.hasMedia))).toEqual([false, true]);
  });

  test('clearing takes the entries along and leaves other chats', async () => {
    await store.setMeta('old', 'x');
    await store.put('c1', [row(1)]);
    await store.put('c2', [row(1)]);
    await store.putMedia('c3', media('f1', 1));
    expect((await store.chatIds()).sort()).toEqual(['c1', 'c2', 'c3']);
    // Among the entries, null removes one and a string sets one. They lie in `kv` under 'meta:'
    // and their name.
    await store.clear('c1', { old: null, cleared: '7' });
    expect([await store.getMeta('old'), await store.getMeta('cleared')]).toEqual([null, '7']);
    expect(await store.kv.get('meta:cleared')).toBe('7');
    expect(await store.list('c1')).toEqual([]);
    expect(await keyring.get('c1')).toBeNull();
    expect(await store.list('c2')).toEqual([row(1)]);
  });

  // '%' and '_' must match themselves, not act as wildcards: '50%' would otherwise find '500 of'
  // too. Quotes, backslashes and line breaks are listed because JSON escapes them, so the stored
  // text differs from the body. The query is trimmed and its case ignored.
  test.each([
    ['50%', ['50% off']],
    ['_', ['snake_case']],
    ['  OFF ', ['50% off']],
    ['"quoted"', ['a "quoted" word']],
    ['C:\\temp', ['C:\\temp']],
    ['two\nlines', ['two\nlines']],
    ['the "caption"', ['file']],
    ['budi.pdf', ['file']],
    ['gone', []],
  ])('search for %j', async (query, expected) => {
    const file = { id: 'f', key: 'k', name: 'budi.pdf', mime: 'x', size: 1 };
    const bodies = ['50% off', '500 of', 'snake_case', 'a "quoted" word', 'C:\\temp', 'two\nlines'];
    const rows = bodies.map((body, index) => row(index + 1, { body }));
    // Name and caption have to be found in the encoded payload of the body. The record's own media
    // name is 'blob', so a search that looked there would miss 'budi.pdf'.
    const found = { ...row(20), enc: true, secure: true, media: { ...file, name: 'blob' } };
    await store.put('c1', [
      ...rows,
      { ...found, body: encodeFilePayload({ ...file, caption: 'see the "caption"' }) },
      row(21, { body: 'gone', deleted: true }),
      row(22, { body: 'gone', kind: 'system' }),
    ]);
    const hits = await store.search(query, 10);
    expect(hits.map(({ msg }) => (msg.seq === 20 ? 'file' : msg.body))).toEqual(expected);
  });

  test('search gives the newest first, up to the limit', async () => {
    await store.put(
      'c1',
      [1, 4].map((seq) => row(seq)),
    );
    await store.put(
      'c2',
      [2, 3].map((seq) => row(seq)),
    );
    expect((await store.search('text', 3)).map(({ msg }) => msg.seq)).toEqual([4, 3, 2]);
  });
});

describe('sealed under keys of their own', () => {
  beforeEach(() => setEraseOptions({ keys: true, overwrite: false }));
  afterEach(() => setEraseOptions({ keys: false, overwrite: false }));

  // Opens a stored example with a known key. History already on a device has this format, so a
  // change that breaks the example would make that history unreadable.
  test('the stored format', () => {
    const key = new Uint8Array(Buffer.from(vector.key, 'hex'));
    expect(openMsg(key, vector.chatId, vector.row)).toEqual(vector.message);
    const sealed = new Uint8Array(Buffer.from(vector.media, 'hex'));
    const opened = openMedia(key, vector.chatId, vector.mediaId, sealed)!;
    expect(Buffer.from(opened).toString('hex')).toBe(vector.bytes);
  });

  test('only place and time can be read, and nothing once the key is gone', async () => {
    await store.put('c1', [row(5)]);
    await store.putMedia('c1', media('f1', 5));
    const [stored] = await written.list('c1');
    expect(Object.keys(stored!)).toEqual(['id', 'seq', 'createdAt', 'qmSealed']);
    // Copies the sealed row to two other places, one under the same id and one under another.
    // Neither copy may open, because a seal is bound to the place of its row; otherwise a row
    // could be moved unnoticed.
    await written.put('c1', [
      { ...stored!, seq: 6 },
      { ...stored!, seq: 7, id: 'other' },
    ]);
    expect(await store.list('c1')).toEqual([row(5)]);

    await keyring.delete('c1');
    expect(await store.list('c1')).toEqual([]);
    expect(await store.search('text', 5)).toEqual([]);
    expect(await store.getMedia('f1')).toBeNull();
    // These need no key: the attachment still exists, and the highest number includes rows that
    // can't be opened, here the copy at 7.
    expect([await store.hasMedia('f1'), await store.maxSeq('c1')]).toEqual([true, 7]);
  });

  test('encrypted rows do not hide an older plain one from a search', async () => {
    // Sixty sealed rows, numbers 2 to 61, with no 'a' in their text, though their raw records have
    // one in names such as `qmSealed`. If raw matches used up the limit of 5, row 1 would not be
    // reached.
    const newer = Array.from({ length: 60 }, (_, index) => row(index + 2));
    await store.put('c1', newer);
    await setEraseOptions({ keys: false, overwrite: false });
    await store.put('c1', [row(1, { body: 'a plan' })]);
    expect(seqs((await store.search('a', 5)).map(({ msg }) => msg))).toEqual([1]);
  });

  test('what was stored in plain is sealed later; two first keys are both listed', async () => {
    await setEraseOptions({ keys: false, overwrite: false });
    const chats = ['c1', 'c2'];
    for (const chat of chats) await store.put(chat, [row(1), row(2)]);
    await store.putMedia('c1', media('f1', 1));
    await store.sealExisting();
    expect(await store.sealedRows()).toEqual([]);

    await setEraseOptions({ keys: true, overwrite: false });
    // Both chats get their first key while the existing rows are being sealed. Each has to be
    // added to the list in 'erase:keyed'; if one addition overwrote the other, a chat would be
    // missing from it. In the end 2 chats with 3 rows each are sealed, which makes 6.
    await Promise.all([...chats.map((chat) => store.put(chat, [row(3)])), store.sealExisting()]);
    expect(await store.sealedRows()).toHaveLength(6);
    expect((await written.getMedia('f1'))!.bytes.length).toBeGreaterThan(3);
    expect((await store.getMedia('f1'))!.bytes).toEqual(media('', 0).bytes);
    for (const chat of chats) expect(seqs(await store.list(chat))).toEqual([1, 2, 3]);
    expect(JSON.parse((await store.getMeta('erase:keyed'))!).sort()).toEqual(chats);
    await store.wipe();
    expect(await Promise.all(chats.map((chat) => keyring.get(chat)))).toEqual([null, null]);
  });
});

test('history that is already encrypted is not read again at the next start', async () => {
  await store.put('c1', [row(1)]);
  await store.putMedia('c1', media('f1', 1));
  const reads: string[] = [];
  const watched: typeof written = {
    ...written,
    list(chatId) {
      reads.push(chatId);
      return written.list(chatId);
    },
    getMedia(mediaId) {
      reads.push(mediaId);
      return written.getMedia(mediaId);
    },
  };
  const start = () =>
    erasableStore(watched, keyring, async () => ({ keys: true, overwrite: false })).sealExisting();
  await start();
  await start();
  expect(reads).toEqual(['c1', 'f1']);
  await store.putMedia('c1', media('f2', 1));
  await start();
  // A new attachment makes the next start go through the whole chat again, the older `f1`
  // included.
  expect(reads).toEqual(['c1', 'f1', 'c1', 'f1', 'f2']);
});

describe('concurrent operations with per-chat keys', () => {
  const keys = async () => ({ keys: true, overwrite: false });

  test('two stores of one account make one key for a new chat', async () => {
    const stores = [written, databaseStore('u1', '')].map((one) =>
      erasableStore(one, keyring, keys),
    );
    // If each store made a key of its own, one key would replace the other, and the row sealed
    // under the lost key would drop out of the list. `store` has keys switched off here and still
    // opens both rows.
    await Promise.all(stores.map((one, at) => one.put('c1', [row(at + 1)])));
    expect(seqs(await store.list('c1'))).toEqual([1, 2]);
  });

  test('what is stored during a wipe can be read after it', async () => {
    let storing: Promise<void> | undefined;
    const wiping: LocalStore = erasableStore(
      {
        ...written,
        // Starts a put in the middle of the wipe, before the database is emptied. The read after
        // it gives the put time to go ahead if nothing holds it back; its row would then be
        // deleted with the rest, or be sealed under a key that the wipe removes.
        async wipe() {
          storing = wiping.put('c1', [row(2)]);
          await written.getMeta('any');
          await written.wipe();
        },
      },
      keyring,
      keys,
    );
    await wiping.put('c1', [row(1)]);
    await wiping.wipe();
    await storing;
    expect(await wiping.list('c1')).toEqual([row(2)]);
  });
});

test.each([true, false])('whatever is deleted was overwritten first: %s', async (overwrite) => {
  const readable: number[] = [];
  // Wraps a deleting call and notes, just before it runs, how many rows can still be read. An
  // overwritten row is missing from the raw list, or has become a placeholder with an empty body.
  const watched =
    <Args extends unknown[], T>(remove: (...args: Args) => Promise<T>) =>
    async (...args: Args) => {
      const rows = (await written.list('c1')) as KeptMessage[];
      readable.push(rows.filter(({ body }) => body !== '').length);
      return remove(...args);
    };
  const { put, removeById, pruneBefore, clear, wipe } = written;
  const erasing = erasableStore(
    {
      ...written,
      put: watched(put),
      removeById: watched(removeById),
      pruneBefore: watched(pruneBefore),
      clear: watched(clear),
      wipe: watched(wipe),
    },
    keyring,
    async () => ({ keys: false, overwrite }),
  );
  const ways = [
    () => erasing.put('c1', [row(1, { body: '', deleted: true })]),
    () => erasing.removeById('c1', 'm1'),
    () => erasing.pruneBefore('c1', at(9)),
    () => erasing.clear('c1'),
    () => erasing.wipe(),
  ];
  // The row is put back through the unwatched `written`, so each way adds a single count: 1 if the
  // text was still there, 0 if it had been overwritten.
  for (const remove of ways) {
    await written.put('c1', [row(1)]);
    await remove();
  }
  expect(readable).toEqual(ways.map(() => (overwrite ? 0 : 1)));
});

test.each([
  { keys: false, overwrite: false },
  { keys: false, overwrite: true },
  { keys: true, overwrite: true },
])(
  'a placeholder replaces its message and media, also if the app ends midway: %o',
  async (options) => {
    const placeholder = row(1, { body: '', deleted: true });
    const opened = (put: typeof written.put) =>
      erasableStore({ ...written, put }, keyring, async () => options);
    const erasing = opened(written.put);
    const ended = opened(async () => {
      throw new Error('the app has ended');
    });
    // As plain JSON the placeholder is 13 characters longer than the row with 'Hi' (15 more for
    // the `deleted` field, 2 fewer for the text), and far shorter than the row with 1,300
    // characters. It must work both with too little room and with room left over.
    for (const text of ['Hi', 'A long text. '.repeat(100)]) {
      await erasing.put('c1', [row(1, { body: text }), row(2)]);
      await erasing.putMedia('c1', media('f1', 1));
      await expect(ended.put('c1', [placeholder])).rejects.toThrow('ended');
      const [left] = await erasing.list('c1');
      // With overwriting, the text is already gone when the put fails, and the placeholder stands
      // in its place. Otherwise the old message is untouched.
      expect(left).toMatchObject(options.overwrite ? placeholder : { body: text });
      await erasing.put('c1', [placeholder]);
      expect(await erasing.list('c1')).toEqual([placeholder, row(2)]);
      expect(await erasing.hasMedia('f1')).toBe(false);
    }
  },
);

test('rows that were overwritten but not deleted do not end the history', async () => {
  await store.put(
    'c1',
    [1, 2, 3].map((seq) => row(seq)),
  );
  await store.scramble('c1', { id: 'm3' });
  // The newest two rows are 2 and 3, but 3 can't be read. The page is filled up with row 1, since
  // a reader such as `findStored` takes an empty page for the end of the history.
  expect(seqs(await store.list('c1', 2))).toEqual([1, 2]);
});

test('overwriting keeps the length in bytes and leaves nothing of the text', async () => {
  await setEraseOptions({ keys: false, overwrite: false });
  // 'é' takes 2 bytes and '😀' 4, so the body has 300 bytes but 100 characters. Filler counted in
  // characters would be too short.
  await store.put('c1', [row(1, { body: 'é😀'.repeat(50) }), row(2)]);
  await store.putMedia('c1', media('f1', 1));
  await store.putMedia('c1', media('empty', 1, new Uint8Array()));
  const db = await databaseFile('u1', '').db();
  // SQLite's `length` counts characters in text and bytes in a blob, hence the cast.
  const json = async () =>
    db.all<{ json: string; bytes: number }>(
      'SELECT json, length(CAST(json AS BLOB)) AS bytes FROM messages ORDER BY seq',
    );
  const [before] = await json();
  await store.scramble('c1', { id: 'm1' });
  const [after, other] = await json();
  expect(after!.bytes).toBe(before!.bytes);
  expect(after!.json).toMatch(/^[0-9A-F]+$/);
  expect(JSON.parse(other!.json)).toEqual(row(2));
  expect((await store.getMedia('f1'))!.bytes).toHaveLength(3);
  expect((await store.getMedia('f1'))!.bytes).not.toEqual(media('', 0).bytes);
  expect((await store.getMedia('empty'))!.bytes).toHaveLength(0);
  expect(await store.list('c1')).toEqual([row(2)]);

  // The placeholder is filled up to the old length in bytes, and the result must still parse as
  // JSON.
  await written.scrambleAround('c1', row(1, { body: '', deleted: true }));
  const [placeholder] = await json();
  expect(placeholder!.bytes).toBe(before!.bytes);
  expect(JSON.parse(placeholder!.json)).toMatchObject({ id: 'm1', body: '', deleted: true });
});

/** The package's types describe an older form of its file systems. */
interface MemoryFiles {
  mapNameToFile: Map<string, { size: number }>;
  mapIdToFile: Map<number, { size: number }>;
  jWrite(fileId: number, data: Uint8Array, offset: number): number;
}

/** Writes fail once all files together, SQLite's journal included, have grown by this much. */
function leaveFree(bytes: number) {
  const files = MemoryVFS.prototype as unknown as MemoryFiles;
  const { jWrite } = files;
  // Set at the first write, because the file system to be measured is at hand only there, as
  // `this`.
  let capacity: number | undefined;
  vi.spyOn(files, 'jWrite').mockImplementation(function (this: MemoryFiles, id, data, offset) {
    const used = [...this.mapNameToFile.values()].reduce((sum, { size }) => sum + size, 0);
    capacity ??= used + bytes;
    // Writing over existing bytes costs no room: 4,096 bytes at offset 4,096 grow a file of 4,096
    // bytes by 4,096, and one of 8,192 by nothing.
    const growth = Math.max(0, offset + data.length - this.mapIdToFile.get(id)!.size);
    return used + growth > capacity ? SQLITE_FULL : jWrite.call(this, id, data, offset);
  });
}

describe.each([true, false])('on a full phone, overwriting: %s', (overwrite) => {
  beforeEach(async () => {
    await setEraseOptions({ keys: false, overwrite });
    // The phone has its journal on disk, the browser in memory.
    await (await databaseFile('u1', '').db()).exec('PRAGMA journal_mode = truncate');
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await setEraseOptions({ keys: false, overwrite: false });
  });

  async function putFiles(sizes: number[]) {
    for (const [index, size] of sizes.entries()) {
      await store.put('c1', [row(index + 1)]);
      await store.putMedia('c1', media(`f${index + 1}`, index + 1, new Uint8Array(size)));
    }
  }

  test.each([
    ['clearing', () => store.clear('c1')],
    ['expiry', () => store.pruneBefore('c1', at(9))],
  ])('%s deletes more than there is room for, and makes the file smaller', async (_, remove) => {
    // 8 MB are to go with 5 MB free. A deletion that needed room in the journal for all of it at
    // once would fail.
    await putFiles(Array(8).fill(1_000_000));
    leaveFree(5_000_000);
    await remove();
    expect(await store.usage()).toEqual({ messages: 0, attachments: 0, attachmentBytes: 0 });
    const db = await databaseFile('u1', '').db();
    // SQLite can keep freed pages in the file for reuse, so a low page count shows that the file
    // itself has shrunk.
    const [size] = await db.all<{ page_count: number }>('PRAGMA page_count');
    expect(size!.page_count).toBeLessThan(20);
  });

  test('a chat with a file that is too large keeps its messages, and can be cleared later', async () => {
    await putFiles([5_000_000, 1_000_000]);
    leaveFree(3_000_000);
    // The call fails over `f1`, yet `f2` is gone afterwards: clearing is not all or nothing.
    // Messages and the 'cleared' entry wait until the attachments are out, so the chat is still
    // listed and can be cleared again.
    await expect(store.clear('c1', { cleared: '2' })).rejects.toThrow('full');
    expect(await store.list('c1')).toEqual([row(1), row(2)]);
    expect(await store.getMeta('cleared')).toBeNull();
    expect([await store.hasMedia('f1'), await store.hasMedia('f2')]).toEqual([true, false]);
    vi.restoreAllMocks();
    await store.clear('c1', { cleared: '2' });
    expect(await store.chatIds()).toEqual([]);
  });
});
