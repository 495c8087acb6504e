/*
 * Checks how pulled messages reach the device's store and when the server is told about them. Most
 * tests run one path: rows become a pulled chat, are opened by a fake opener and stored, and are
 * then acknowledged. Several change the store in the middle of that path, because removals,
 * deletions and own copies can arrive while a batch is being opened or a file is downloading. The
 * last two cover the fetching of pages, without a store.
 */
import { expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { handledControls } from '#/engine/sealed/handledControls';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from '#/store/openLocalStore';
import { chat } from '#test/sampleRecords';
import { clearedThroughKey } from './checkpoints';
import { removeOnDevice } from './goneHere';
import { mediaKeeper } from './mediaKeeper';
import { fetchOwed } from './owedPages';
import { pulledChat } from './pulledChat';
import { acknowledge, type Opener, storeNext } from './pullHistory';
import { deletedCopy } from './storedChanges';

const message = (seq: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  senderId: 'budi',
  kind: 'text',
  body: `${seq}`,
  createdAt: new Date(seq).toISOString(),
  seq,
  ...more,
});
/**
 * Has `enc` but not `secure`, which is how a message looks before it is opened.
 */
const sealed = (seq: number) => message(seq, { enc: true, fromDevice: 'phone' });

/** The second message is an encrypted reaction to the first. */
const openReaction: Opener['open'] = async (rows) => {
  const reaction = { t: 'react' as const, id: 'm1', seq: 1, emoji: '👍', on: true };
  return rows.map((row) =>
    row.seq === 2 && !row.secure ? { ...row, secure: true, control: true, reaction } : row,
  );
};

/**
 * Gives each test a store name of its own, so that no rows carry over between tests.
 */
let stores = 0;

function setUp() {
  const store = openLocalStore('pull', `${++stores}`);
  const acked: number[] = [];
  const opened: string[] = [];
  // Begins and aborts without effect, and commits by running the write with no keys to save.
  const opener: Opener = {
    begin: async () => {},
    commit: (write) => write(new Map()),
    abort: async () => {},
    open: async (rows) =>
      rows.map((row) => {
        // Rows that are plain or already open pass through unrecorded, so `opened` shows how often
        // a sealed copy really had to be opened.
        if (!row.enc || row.secure) return row;
        opened.push(row.id);
        return { ...row, body: `open ${row.seq}`, secure: true };
      }),
  };
  const ack = async (_: string, seq: number) => void acked.push(seq);
  // Acknowledges only after storing: if `storeNext` throws, `acknowledge` is not reached. Entries
  // in `more` replace the default opener.
  const pull = async (rows: KeptMessage[], more = {}) => {
    const pulled = pulledChat(chat(), rows);
    await storeNext(pulled, rows.length, { store, opener, ...more });
    await acknowledge(pulled, ack);
    return pulled;
  };
  const seqs = async () => (await store.list('c1')).map(({ seq }) => seq);
  return { store, acked, ack, opened, opener, pull, seqs };
}

test('what was cleared or removed here is acknowledged, not stored', async () => {
  const { store, acked, pull, seqs } = setUp();
  await store.setMeta(clearedThroughKey('c1'), '2');
  await removeOnDevice(store, 'c1', 'm4');
  await pull([1, 2, 3, 4].map((seq) => message(seq)));
  // Messages 1 and 2 are within the cleared range and 4 was removed, so only 3 is stored. The
  // acknowledgement still goes up to 4.
  expect([await seqs(), acked]).toEqual([[3], [4]]);
});

test('a sealed copy that is pulled again is replaced by the stored result', async () => {
  const { store, acked, opened, pull } = setUp();
  await pull([sealed(1)]);
  await pull([sealed(1), sealed(2)]);
  // The second pull brings m1 sealed again, but it is not opened a second time.
  expect(opened).toEqual(['m1', 'm2']);
  expect(acked).toEqual([1, 2]);
  expect((await store.list('c1')).map(({ body }) => body)).toEqual(['open 1', 'open 2']);
});

test('a pull that began before a message was deleted leaves its placeholder', async () => {
  const { store, pull } = setUp();
  await store.put('c1', [deletedCopy(message(1, { enc: true }))]);
  await pull([sealed(1), sealed(2)]);
  expect(await store.list('c1')).toMatchObject([{ id: 'm1', deleted: true }, { id: 'm2' }]);
});

test('an own message that comes back without its text does not replace the kept one', async () => {
  const { store, pull, opener } = setUp();
  const blank = message(1, { enc: true, body: '' });
  // Returns the rows still locked, with the better copy already in the store. The choice between
  // the two therefore has to rest on what is stored after opening, not before.
  const open: Opener['open'] = async (rows) => {
    // The own copy is stored while this batch is being opened.
    await store.put('c1', [message(1, { enc: true, secure: true, body: 'mine' })]);
    return rows;
  };
  await pull([blank], { opener: { ...opener, open } });
  expect(await store.list('c1')).toMatchObject([{ body: 'mine' }]);
});

test('a message that is removed while its pull is being opened stays away', async () => {
  const { store, pull, opener, seqs } = setUp();
  // The opener still returns m1 in opened form, so a check for removed messages made only before
  // opening would let it back in.
  const open: Opener['open'] = async (rows) => {
    await removeOnDevice(store, 'c1', 'm1');
    return opener.open(rows);
  };
  await pull([sealed(1), sealed(2)], { opener: { ...opener, open } });
  expect(await seqs()).toEqual([2]);
});

test('if saving the keys fails, their messages are neither stored nor acknowledged', async () => {
  const { store, acked, pull, opener } = setUp();
  // A key without a name can't be written, and the messages are in the same transaction.
  const commit: Opener['commit'] = (write) => write(new Map([[null as never, 'key']]));
  const failing = { ...opener, open: openReaction, commit };
  await expect(pull([message(1), message(2)], { opener: failing })).rejects.toThrow();
  expect([await store.list('c1'), acked]).toEqual([[], []]);
  // The reaction must not count as handled either, since its effect on m1 was not stored.
  expect([...(await handledControls(store, 'c1'))]).toEqual([]);
  await pull([message(1), message(2)], { opener: { ...opener, open: openReaction } });
  // The 2 comes from the second pull alone; the failed one acknowledged nothing.
  expect(acked).toEqual([2]);
  expect(await store.list('c1')).toMatchObject([{ id: 'm1', reactions: { '👍': ['budi'] } }]);
});

test('a plain message that is pulled again keeps its encrypted reactions', async () => {
  const { store, pull, opener } = setUp();
  // Left from an earlier time on this device; the server has newer reactions.
  await store.put('c1', [message(1, { reactions: { '🎉': ['ani'] } })]);
  const rows = [message(1, { reactions: { '❤️': ['citra'] } }), sealed(2)];
  // The second round brings the server's plain reactions again, which don't include the encrypted
  // one. It must survive that, while the outdated 🎉 stays away.
  for (let pulls = 0; pulls < 2; pulls++) {
    await pull(rows, { opener: { ...opener, open: openReaction } });
    const [first] = await store.list('c1');
    expect(first?.reactions).toEqual({ '❤️': ['citra'], '👍': ['budi'] });
  }
});

test('while an attachment is missing, only what came before it is acknowledged, and only once', async () => {
  const { acked, ack, pull } = setUp();
  const media = { id: 'f1', mime: 'image/png', name: 'a.png', size: 1 };
  const pulled = await pull([message(1), message(2), message(3, { media }), message(4)]);
  await acknowledge(pulled, ack);
  // Message 3 waits for its file, which holds back 4 as well. The repeated call has nothing new to
  // report and sends nothing.
  expect(acked).toEqual([2]);
  // Taking the entry off the list stands for a finished download, after which the acknowledgement
  // can move from 2 to 4.
  pulled.attachments.shift();
  await acknowledge(pulled, ack);
  expect(acked).toEqual([2, 4]);
});

test('a message that is removed or deleted while its file downloads leaves no file', async () => {
  const { store, pull } = setUp();
  const rows = [1, 2, 3].map((seq) =>
    message(seq, { media: { id: `f${seq}`, mime: 'image/png', name: 'a.png', size: 1 } }),
  );
  // Each change happens inside the download, so the keeper has to look at the stored row again
  // before it saves the file. Message 1 is gone by then, 2 is a placeholder, and only 3 is
  // unchanged.
  const saveMedia = mediaKeeper('c1', store, async (id) => {
    if (id === 'f1') await removeOnDevice(store, 'c1', 'm1');
    if (id === 'f2') await store.put('c1', [deletedCopy(rows[1]!)]);
    return new Uint8Array(1);
  });
  await pull(rows);
  for (const row of rows) await saveMedia(row);
  expect((await store.mediaOf('c1')).map(({ mediaId }) => mediaId)).toEqual(['f3']);
});

// Pages start at 201, 101 and 1, and reading stops once the oldest message is at most one above
// the bound. With bound 250, 201 is enough; with 0, it takes all three; with 120, the page from
// 101 is the second and last. A refetch ignores `fetched`, or the third case would stop after one
// page.
test.each([
  ['from the last pull on', { refetch: false, fetched: 250, clearedThrough: 0 }, 1],
  ['a new device', { refetch: false, fetched: 0, clearedThrough: 0 }, 3],
  ['everything again', { refetch: true, fetched: 250, clearedThrough: 120 }, 2],
])('pulls no more pages than it is owed: %s', async (_, owed, pages) => {
  let reads = 0;
  const page = async (before: number) => {
    reads += 1;
    // Zero asks for the newest page; any other value asks for the messages just below it.
    const to = before === 0 ? 300 : before - 1;
    const from = Math.max(1, to - 99);
    return Array.from({ length: to - from + 1 }, (_, at) => message(from + at));
  };
  await fetchOwed(page, owed);
  expect(reads).toBe(pages);
});

test('a lost answer is retried without reading the earlier pages again', async () => {
  vi.useFakeTimers();
  const asked: number[] = [];
  const page = async (before: number) => {
    asked.push(before);
    // Only the third request fails. The first page is read without retries, so an error there
    // would end the whole fetch.
    if (asked.length === 3) throw new NetworkError();
    const to = before === 0 ? 300 : before - 1;
    return Array.from({ length: 100 }, (_, at) => message(to - 99 + at));
  };
  const pulling = fetchOwed(page, { refetch: true, fetched: 0, clearedThrough: 0 });
  // Lets the pause before the retry pass in fake time.
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  expect(await pulling).toHaveLength(300);
  // Page 101 is asked for twice, while 0 and 201 are not repeated.
  expect(asked).toEqual([0, 201, 101, 101]);
});
