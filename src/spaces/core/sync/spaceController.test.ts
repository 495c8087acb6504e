/*
 * Drives whole space controllers and headless jobs against a scripted server, with faked time.
 * Each test fills a log, queues in `upcoming` what the next requests meet (an error fails one,
 * undefined lets it pass, a function runs during it), and then looks at the snapshot, the log, the
 * cache or the outbox. Controllers opened from one setUp share these stores, so opening a second
 * one plays a restart of the app. Timers move only when a test advances them, so waits are checked
 * to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { sleep } from '#/base/retry';
import type { SpaceSession } from '#/net/types';
import { updateNote } from '#/spaces/core/ops/builders';
import { scriptedSpace } from '#test/scriptedSpace';
import { loadSpaceHeadless, sendOpToSpace } from './spaceJobs';
import type { SpaceOptions } from './types';

beforeEach(() => {
  vi.useFakeTimers();
  // The waits have a random part. With a fixed value the first two back-offs are exactly 1000 and
  // 2000 ms.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * All of these write the same field of one note, so the title on screen tells which operation came
 * last.
 */
const titled = (title: string) => updateNote('note-001', { title }).op;

function setUp(entries = 0) {
  const titles = Array.from({ length: entries }, (_, n) => ({ op: titled(`Title ${n}`) }));
  const space = scriptedSpace('notes', titles);
  const open = (more: Partial<SpaceOptions<'notes'>> = {}) => {
    const opened = space.open(more);
    const statuses = () => opened.getSnapshot().pending.map(({ status }) => status);
    return Object.assign(opened, {
      statuses,
      title: () => opened.getSnapshot().state.notes.get('note-001')?.title,
    });
  };
  return { ...space, open };
}

test('the log is read in pages, and the next start shows the cache and reads on from there', async () => {
  const { open, reads, options } = setUp(200);
  await open().refresh();
  const next = open();
  await next.restore();
  expect([next.getSnapshot().ready, next.title()]).toEqual([true, 'Title 199']);
  await next.refresh();
  await options.cache.setMeta('space:s1', '{"cursor":200,"entries":7}');
  await open().refresh();
  // The first start reads 0 and 100 and learns from the empty page at 200 that the log has ended.
  // The second goes on from the cached 200. The third finds a cache whose entries aren't a list,
  // drops it and begins at 0 again.
  expect(reads).toEqual([0, 100, 200, 200, 0, 100, 200]);
});

test('a large log is requested ahead and replayed in growing batches, over a failure too', async () => {
  const { open, upcoming, reads } = setUp(900);
  const space = open({ lastSeq: () => 1000 });
  const shown: string[] = [];
  space.subscribe(() => {
    const { percentRead, confirmed } = space.getSnapshot();
    if (percentRead)
      shown.push(`${percentRead}%: ${reads.at(-1)} asked, ${confirmed.seq} replayed`);
  });
  // Five requests pass and the sixth fails, so 500 of the announced 1000 entries are read: 50
  // percent. The log really ends at 900, which the second refresh must find out by reading, not
  // from the announced number.
  upcoming.push(...Array(5), new NetworkError());
  await space.refresh();
  expect(space.getSnapshot()).toMatchObject({ ready: false, offline: true, percentRead: 50 });
  shown.length = 0;
  await space.refresh();
  expect(shown).toEqual([
    '60%: 900 asked, 500 replayed',
    '70%: 900 asked, 500 replayed',
    '80%: 900 asked, 500 replayed',
    '90%: 900 asked, 500 replayed',
  ]);
  expect(space.getSnapshot()).toMatchObject({ ready: true, confirmed: { seq: 900 } });
  expect(reads).toEqual([0, 100, 200, 300, 400, 500, 600, 700, 800, 900]);
});

test('a first reading that is cut off goes on where it was, and never passes for the whole log', async () => {
  const { open, upcoming, reads, options } = setUp(3000);
  const first = open({ lastSeq: () => 3000 });
  upcoming.push(...Array(25), () => first.dispose());
  await first.refresh();
  reads.length = 0;
  const next = open();
  await next.restore();
  // The beginning was kept although the log isn't ready, because 1600 entries are more than the
  // 1000 from which `save` finds an unfinished log worth keeping. What was read after them is read
  // again.
  expect([next.getSnapshot().ready, next.title()]).toEqual([false, 'Title 1599']);
  await next.refresh();
  expect(reads[0]).toBe(1600);
  expect([next.getSnapshot().ready, next.title()]).toEqual([true, 'Title 2999']);
  const last = open();
  await last.restore();
  expect([last.getSnapshot().ready, options.cache.json('space:s1').isPart]).toEqual([true, false]);
});

test.each([
  ['read to its end', true, undefined],
  ['never read', false, new NetworkError()],
])('an empty space that was %s is ready at an offline restart: %s', async (_, isReady, failure) => {
  const { open, upcoming, options } = setUp();
  upcoming.push(new NetworkError());
  // The failed job leaves its operation in the outbox. Both restarts show it from there, so the
  // title is the same and only `ready` tells whether the empty log was ever read to its end.
  await sendOpToSpace(options, titled('Offline'));
  const first = open({ autoRetry: true });
  // The app ends as soon as the entry is being sent.
  upcoming.push(failure, () => first.dispose());
  await first.refresh();
  const next = open();
  await next.restore();
  expect([next.getSnapshot().ready, next.title()]).toEqual([isReady, 'Offline']);
});

test("an earlier version's record of a single sent entry doesn't pass for a whole log", async () => {
  const { open, options } = setUp();
  // An entry with number 7 beside a cursor of 0: six others may come before it, so it can be shown
  // but proves nothing about the rest.
  const sent = { id: 'm7', seq: 7, by: 'ani', at: 0, body: JSON.stringify(titled('Mine')) };
  await options.cache.setMeta('space:s1', JSON.stringify({ cursor: 0, entries: [sent] }));
  const space = open();
  await space.restore();
  expect([space.getSnapshot().ready, space.title()]).toEqual([false, 'Mine']);
});

test('pages are requested four at a time, and again where they leave a gap', async () => {
  const { open, log, options } = setUp(5000);
  const REQUEST_MS = 150;
  let requests = 0;
  let underWay = 0;
  let mostUnderWay = 0;
  const transport: SpaceSession = {
    ...options.transport,
    async spaceEntries(_space, after = 0, limit = 100) {
      requests++;
      mostUnderWay = Math.max(mostUnderWay, ++underWay);
      await sleep(REQUEST_MS);
      underWay--;
      // One page holds an operation twice, so that it ends before the next page begins.
      const isOdd = after === 2000;
      // The odd page holds entry 2001 twice and then 2002 to 2099. The next page was asked for
      // after 2100, so entry 2100 is in neither and takes a request of its own. That makes 50
      // pages, one for the gap and one for the end: 52.
      return isOdd
        ? [log[after]!, ...log.slice(after, after + limit - 1)]
        : log.slice(after, after + limit);
    },
  };
  const space = open({ transport, lastSeq: () => 5000 });
  const started = Date.now();
  const elapsed = space.refresh().then(() => Date.now() - started);
  await vi.advanceTimersByTimeAsync(60 * REQUEST_MS);
  expect(space.getSnapshot()).toMatchObject({ ready: true, confirmed: { seq: 5000 } });
  // Every page once, the page after the gap, and the one that tells the end of the log.
  expect({ mostUnderWay, requests, waits: (await elapsed) / REQUEST_MS }).toEqual({
    mostUnderWay: 4,
    requests: 52,
    waits: 15,
  });
});

test("a large log is written once for many operations, after other members' changes show", async () => {
  const { open, upcoming, options, write } = setUp(100);
  const space = open({ autoRetry: true });
  await space.refresh();
  const logWrites: string[] = [];
  const { setMeta } = options.cache;
  options.cache.setMeta = async function slow(key, value) {
    if (key === 'space:s1') {
      logWrites.push(`${space.title()}, ${(await options.outbox.list()).length} in the outbox`);
      await sleep(1500);
    }
    // The method was taken off its object, so it needs `this` handed back.
    await setMeta.call(this, key, value);
  };
  upcoming.push(new NetworkError());
  const edits = Array.from({ length: 25 }, (_, n) =>
    updateNote(n % 2 ? 'note-002' : 'note-001', { title: `Mine ${n}` }),
  );
  await Promise.all(edits.map(({ op }) => space.send(op)));
  write(updateNote('theirs-1', {}));
  const started = Date.now();
  await Promise.all([space.refreshNow(), vi.advanceTimersByTimeAsync(10_000)]);
  // One write covers all 25 edits, and they are still in the outbox when it starts. If the outbox
  // forgot them first, an app that ended during these 1500 ms would lose them.
  expect(logWrites).toEqual(['Mine 24, 25 in the outbox']);
  expect(await options.outbox.list()).toEqual([]);
  await space.refresh();
  // The last refresh adds neither a write nor any time. If it needed a timer, it would hang here,
  // since nothing advances the clock any more.
  expect([logWrites.length, Date.now() - started]).toEqual([1, 10_000]);
});

test('a rejected operation stays, over a restart too, until dismissed, and holds nothing up', async () => {
  const { open, upcoming, options } = setUp();
  const space = open();
  upcoming.push(undefined, new ApiError(403, 'forbidden', ''));
  const other = updateNote('note-002', { title: 'Two' }).op;
  const results = await Promise.all(
    [titled('One'), other, titled('Three')].map((op) => space.send(op)),
  );
  // A final refusal isn't counted as a failure of the group, so the loop goes on to the third
  // operation and there is no back-off.
  expect(results.map(({ error }) => error)).toEqual([undefined, 'forbidden', undefined]);
  const next = open();
  await next.refresh();
  expect([next.statuses(), next.title()]).toEqual([['rejected'], 'Three']);
  next.dismiss(results[1]!.id);
  expect([next.statuses(), await options.outbox.list()]).toEqual([[], []]);
});

test('a failed send stays visible and is retried with growing waits', async () => {
  const { open, upcoming, log } = setUp();
  const space = open({ autoRetry: true });
  upcoming.push(new NetworkError(), new ApiError(503, 'maintenance', ''));
  await space.send(titled('Offline'));
  // The first try fails at 0 and the second at 1000 ms. The wait then doubles to 2000, so the
  // third try comes at 3000 and not a millisecond before.
  await vi.advanceTimersByTimeAsync(2999);
  expect([space.statuses(), space.title(), space.getSnapshot().offline]).toEqual([
    ['failed'],
    'Offline',
    true,
  ]);
  await vi.advanceTimersByTimeAsync(1);
  expect([space.statuses(), log.length, space.getSnapshot().offline]).toEqual([[], 1, false]);
});

test("the user's retry skips the back-off, but not a wait that the server asked for", async () => {
  const { open, upcoming, log } = setUp();
  const space = open({ autoRetry: true });
  upcoming.push(new NetworkError());
  await space.send(titled('Offline'));
  // An ordinary refresh keeps to the back-off and sends nothing; refreshNow is the one that skips
  // it.
  await space.refresh();
  expect(log).toHaveLength(0);
  await space.refreshNow();
  expect(log).toHaveLength(1);

  upcoming.push(new ApiError(429, 'rate_limited', '', 30));
  await space.send(titled('Held'));
  await space.refreshNow();
  expect(log).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(log).toHaveLength(2);
});

test('an edit made while the outbox is being read goes after the older ones in it', async () => {
  const { open, upcoming, options } = setUp();
  upcoming.push(new NetworkError());
  await sendOpToSpace(options, titled('Old'));
  const space = open();
  await space.send(titled('New'));
  // Both edits set the same title. Had the new one been posted before the outbox was read, the old
  // one would have come later in the log and won.
  expect([space.statuses(), space.title()]).toEqual([[], 'New']);
});

test('a wait asked by the server holds every space of the account, and a job says that it waits', async () => {
  const { open, upcoming, options, log } = setUp();
  upcoming.push(new ApiError(429, 'rate_limited', '', 30));
  // The only 429 goes to another space. What follows is held without any further error being
  // scripted, so the wait must be shared.
  await loadSpaceHeadless({ ...options, chatId: 'another' });
  expect(await sendOpToSpace(options, titled('Held'))).toMatchObject({ status: 'failed' });
  expect(await loadSpaceHeadless(options)).toMatchObject({ offline: true });
  const space = open({ autoRetry: true });
  await space.refresh();
  await vi.advanceTimersByTimeAsync(29_999);
  expect([log.length, space.title()]).toEqual([0, 'Held']);
  await vi.advanceTimersByTimeAsync(1);
  // Here 'sending' means success: `send` returns the operation as it was queued once it is no
  // longer pending. The log confirms it with two entries, 'Held' and 'Free'.
  expect(await sendOpToSpace(options, titled('Free'))).toMatchObject({ status: 'sending' });
  expect(log).toHaveLength(2);
});

test('a change that is announced while a refresh is sending is still read', async () => {
  const { open, upcoming, options, write } = setUp();
  upcoming.push(new NetworkError());
  await sendOpToSpace(options, titled('Mine'));
  const space = open({ autoRetry: true });
  // The second request is the post. The refresh called during it must not be taken as covered by
  // the one under way, whose reading is already over.
  upcoming.push(undefined, () => {
    write(updateNote('theirs-1', {}));
    void space.refresh();
  });
  await space.refresh();
  expect(space.getSnapshot().confirmed.notes.size).toBe(2);
});

test.each([
  ['every answer arrives', undefined],
  ['a read fails', 'read'],
  ["a post's answer is lost", 'post'],
])("others' changes show while one's own are being sent, and %s", async (_, lost) => {
  const { open, options, write, log } = setUp();
  const { signal, spaceEntries, sendEntry } = options.transport;
  let nextLost: string | undefined;
  /** The server does its work at once, but the answer takes two seconds. */
  async function slowly<R>(kind: string, work: Promise<R>): Promise<R> {
    const isLost = kind === nextLost;
    if (isLost) nextLost = undefined;
    // The work is done even when the answer gets lost, so the entry is in the log while its sender
    // sees a network error.
    const answer = await work;
    await sleep(2000);
    if (isLost) throw new NetworkError();
    return answer;
  }
  const transport: SpaceSession = {
    signal,
    spaceEntries: (...query) => slowly('read', spaceEntries(...query)),
    sendEntry: (...entry) => slowly('post', sendEntry(...entry)),
  };
  const space = open({ transport, autoRetry: true });
  const notes = (by: string) =>
    [...space.getSnapshot().state.notes.values()].filter(({ createdBy }) => createdBy === by);

  for (let n = 0; n < 20; n++) void space.send(updateNote(`mine-note-${n}`, {}).op);
  const shown = new Set([notes('ani').length]);
  space.subscribe(() => shown.add(notes('ani').length));
  // So that a read ends in the middle of a post.
  await vi.advanceTimersByTimeAsync(1000);
  for (let n = 1; n <= 4; n++) {
    if (n === 4) nextLost = lost;
    write(updateNote(`theirs-note-${n}`, {}));
    void space.refresh();
    await vi.advanceTimersByTimeAsync(6000);
    expect(notes('budi')).toHaveLength(n);
  }
  // New notes go out one at a time, and twenty posts of two seconds take about 40. Only 25 seconds
  // have passed, so the others' four notes did show in between.
  expect(space.statuses()).not.toEqual([]);
  await vi.advanceTimersByTimeAsync(30_000);
  // At each notification all twenty own notes were there: none vanished or doubled on its way from
  // pending to confirmed. The 24 log entries show that a repeated post added no second one.
  expect([...shown]).toEqual([20]);
  expect([space.statuses(), await options.outbox.list(), log.length]).toEqual([[], [], 24]);
});

test("a space isn't offline for good if a post's answer is lost after its entry was read", async () => {
  const { open, options } = setUp();
  const transport: SpaceSession = {
    ...options.transport,
    async sendEntry(...entry) {
      // The entry is stored at once, but the post fails 20 seconds later. By then a reading has
      // settled the operation, so the failure sets `offline` with nothing left to send, and a
      // later retry has to clear it.
      await options.transport.sendEntry(...entry);
      await sleep(20_000);
      throw new NetworkError();
    },
  };
  const space = open({ transport, autoRetry: true });
  await space.refresh();
  void space.send(titled('Mine'));
  void space.refresh();
  await vi.advanceTimersByTimeAsync(1000);
  // The server announces the entry.
  void space.refresh();
  await vi.advanceTimersByTimeAsync(300_000);
  expect([space.statuses(), space.getSnapshot().offline]).toEqual([[], false]);
});

test('a reading that brings nothing new leaves the view as it is, over an unsent entry too', async () => {
  const { open, upcoming } = setUp(1);
  const space = open();
  await space.refresh();
  upcoming.push(new NetworkError());
  await space.send(titled('Offline'));
  const { state } = space.getSnapshot();
  // Lets the back-off end, since a refresh before that wouldn't go to the server. That `offline`
  // is false below proves that it did.
  await vi.advanceTimersByTimeAsync(1000);
  await space.refresh();
  const read = space.getSnapshot();
  expect([read.offline, read.state === state]).toEqual([false, true]);
  await space.refresh();
  // The very same object, not just an equal one, so that a screen comparing snapshots has nothing
  // to draw again.
  expect(space.getSnapshot()).toBe(read);
});

test('an entry that waits is newer than those that the server has confirmed since', async () => {
  const { open, options } = setUp(1);
  const { transport } = options;
  const sendEntry: SpaceSession['sendEntry'] = async (...entry) => {
    await sleep(1000);
    return transport.sendEntry(...entry);
  };
  const space = open({ transport: { ...transport, sendEntry } });
  await space.refresh();
  for (const id of ['note-00a', 'note-00b']) void space.send(updateNote(id, { title: id }).op);
  await vi.advanceTimersByTimeAsync(1500);
  const { notes } = space.getSnapshot().state;
  const [confirmed, waiting] = ['note-00a', 'note-00b'].map((id) => notes.get(id)!.createdAt);
  expect(space.statuses()).toEqual(['sending']);
  // Both were made at the same moment, but the server stored the first a second later. With its
  // own time of creation the waiting note would look older than one that was sent before it.
  expect(waiting).toBeGreaterThanOrEqual(confirmed!);
});

test('a lost space fails the job, and a stopped controller writes nothing more', async () => {
  const { open, upcoming, options, account } = setUp(1);
  // The first job meets the 404. The second is cut off when the account's signal aborts during its
  // request, and a controller opened after that is stopped from the start.
  upcoming.push(new ApiError(404, 'not_found', ''), () => account.abort());
  await expect(loadSpaceHeadless(options)).rejects.toMatchObject({ status: 404 });
  await expect(loadSpaceHeadless(options)).rejects.toThrow('Space job cancelled');
  await expect(open().send(titled('Late'))).rejects.toThrow('space controller stopped');
  expect(options.cache.writes).toBe(0);
});

test.each([
  [499, true, 499],
  [500, false, 500],
  [500, true, 501],
])('a log of %i entries, compacting %s, ends with %i', async (entries, compact, expected) => {
  const { open, log } = setUp(entries);
  const space = open({ compact: () => compact });
  // The second round shows that compacting isn't repeated: a log of 500 gets one more entry and
  // stays at 501, though it is still long enough. The title must survive it.
  for (let round = 0; round < 2; round++) {
    await space.refresh();
    await vi.runAllTimersAsync();
  }
  expect(log).toHaveLength(expected);
  expect(space.title()).toBe(`Title ${entries - 1}`);
});
