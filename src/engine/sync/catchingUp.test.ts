/*
 * Measures how soon a device that returns on a slow line shows new messages while many other chats
 * still catch up. Most tests let afterAbsence build the backlog at full speed; it then throttles
 * the returning device through slowLine and starts it. From there secondsUntil moves the world on
 * in steps of one second and counts them, so the limits in the tests are seconds of the simulated
 * world. The other tests build their own smaller scene with faults on single paths or delays in
 * the local store. Each test gets new people, and what it replaces on the network or the store
 * belongs to them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import type { Device } from '#test/simulation/device';
import { delay } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const GROUPS = 30;
/** As many requests as a phone sends at once. */
const REQUESTS_AT_ONCE = 5;

/** From now on each request of this device takes this long, and at most five wait for an answer. */
function slowLine(device: Device, requestMs = 2000) {
  const { network } = people.world;
  // The real function is taken out before the spy replaces it; the mock would otherwise call
  // itself.
  const { exchange } = network;
  const lanes = Array.from({ length: REQUESTS_AT_ONCE }, () => Promise.resolve());
  let next = 0;
  vi.spyOn(network, 'exchange').mockImplementation((one) => {
    if (one.device !== device.id) return exchange(one);
    // Requests are dealt to the lanes in turn, and each starts its wait only after the previous
    // one in its lane has ended. With 2000 ms, requests 1 to 5 are passed on after 2 seconds and
    // the sixth, again in the first lane, not before 4.
    const lane = next++ % REQUESTS_AT_ONCE;
    const answer = lanes[lane]!.then(() => sleep(requestMs)).then(() => exchange(one));
    // The lane goes on after a failed request too. Without the second handler, one rejection would
    // fail every later request in this lane.
    lanes[lane] = answer.then(
      () => {},
      () => {},
    );
    return answer;
  });
}

/**
 * The condition is checked before time moves, so something already true gives 0. After 200 checks
 * the result is infinite, which fails any toBeLessThan. The condition runs once a second, and a
 * test may use that to send something each time.
 */
async function secondsUntil(isDone: () => unknown): Promise<number> {
  for (let seconds = 0; seconds < 200; seconds++) {
    if (isDone()) return seconds;
    await people.world.pass(1000);
  }
  return Number.POSITIVE_INFINITY;
}

/**
 * A text counts only once its message has a seq, so an own text that is still waiting to be sent
 * does not.
 */
const shows = (device: Device, id: string, text: string) =>
  device.row(id)?.messages.some((message) => message.text === text && message.seq);

interface Absence {
  /** The app was closed; otherwise the phone was only in a tunnel. */
  isClosed?: boolean;
  /** How many of the encrypted groups have news; the others are quiet. */
  withNews?: number;
  /** How many new messages each of these has. */
  each?: number;
  /** The groups are not encrypted, only kept on the device. */
  isPlain?: boolean;
  /** Budi writes this in the plain chat, and in the last group. */
  written?: string;
  /**
   * How long each of Budi's requests takes, in milliseconds. If left out, the default of slowLine
   * applies.
   */
  requestMs?: number;
}

/** Budi is back on a slow line, with news in many encrypted groups and in his plain chat with Ani. */
async function afterAbsence(absence: Absence) {
  const { isClosed, withNews = GROUPS, each = 1, isPlain, written, requestMs } = absence;
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const groups: string[] = [];
  for (let count = 0; count < GROUPS; count++) {
    const id = await during(ani.chats.createGroup(`Group ${count}`, [budi.userId]));
    // Either way Budi's device has work of its own for each group: to open what is encrypted, or
    // to store what is kept on the device.
    await during(isPlain ? budi.chats.setStorage(id, 'device') : ani.chats.enableE2EE(id));
    groups.push(id);
  }
  await world.pass(10_000);
  for (const id of groups) await during(ani.chats.send(id, 'Old'));
  await world.pass(60_000);
  world.network.offlineUntil.set(budi.id, Number.POSITIVE_INFINITY);
  await world.pass(5000);
  // Not awaited, because Budi has no connection here and the texts can only leave after his
  // return.
  if (written) for (const id of [chatId, groups.at(-1)!]) void budi.chats.send(id, written);
  await world.pass(60_000);
  if (isClosed) budi.kill();
  for (let at = 0; at < each; at++) {
    // The news goes to the last groups, so with 15 of 30 the groups 0 to 14 stay quiet. Tests that
    // pick quiet groups rely on this. The number must be at least 1, since slice(-0) would take
    // all groups. Each round serves every group once before the next round starts.
    for (const id of groups.slice(-withNews)) await during(ani.chats.send(id, 'News'));
  }
  await during(ani.chats.send(chatId, 'Early'));
  // The line becomes slow only now, so that the setup above is not throttled, and before the
  // connection returns, so that the first request is already slow.
  slowLine(budi, requestMs);
  // Emptied in place, so that the tests find only what is announced after the return.
  budi.incoming.splice(0);
  world.network.offlineUntil.delete(budi.id);
  budi.start();
  return { ani, budi, chatId, groups };
}

test.each([true, false])(
  'other news does not wait until the encrypted groups have caught up (app was closed: %s)',
  async (isClosed) => {
    const { during, world } = people;
    const absence = { isClosed, written: 'Written offline' };
    const { ani, budi, chatId, groups } = await afterAbsence(absence);
    expect(await secondsUntil(() => shows(budi, chatId, 'Early'))).toBeLessThan(5);
    expect(await secondsUntil(() => shows(ani, chatId, 'Written offline'))).toBeLessThan(5);
    await during(ani.chats.send(chatId, 'Late'));
    const isLateHeard = () => budi.incoming.some(({ message }) => message.body === 'Late');
    expect(await secondsUntil(isLateHeard)).toBeLessThan(8);
    const newId = await during(ani.chats.createGroup('New', [budi.userId]));
    await during(ani.chats.send(newId, 'Welcome'));
    expect(await secondsUntil(() => shows(budi, newId, 'Welcome'))).toBeLessThan(8);

    const isAllShown = () => groups.every((id) => shows(budi, id, 'News'));
    // Guards the test itself: if the groups had already caught up, the short times above would
    // prove nothing.
    expect(isAllShown()).toBe(false);
    expect(await secondsUntil(isAllShown)).toBeLessThan(40);
    // Leaves time for a second announcement of the same message, which would put a group into the
    // list twice.
    await world.pass(10_000);
    // What came while the app ran is announced once, also where an own text has followed it.
    const heard = budi.incoming.flatMap((one) => (groups.includes(one.chatId) ? one.chatId : []));
    // After a fresh start a chat has no last seen seq yet, and announceIncoming stays silent for
    // it. An app that kept running knows what it has seen, so it reports each group's news. The
    // copy made by toSorted leaves the order of the groups alone.
    expect(heard.sort()).toEqual(isClosed ? [] : groups.toSorted());
  },
);

test('other news does not wait while the open chat gets no answer', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const otherId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  budi.open(chatId);
  await world.pass(5000);
  const path = `/v1/conversations/${chatId}/messages`;
  // An hour is longer than the whole test, so these reads of the open chat get no answer at all.
  await world.service.control('/fault', { method: 'GET', path, delayMs: 3_600_000, times: 3 });
  // Both messages are sent during the pause, so the app meets them together when it resumes.
  budi.chats.pause();
  for (const id of [chatId, otherId]) await during(ani.chats.send(id, 'Early'));
  budi.chats.resume();
  expect(await secondsUntil(() => shows(budi, otherId, 'Early'))).toBeLessThan(3);
  expect(budi.row(chatId)!.messages).toEqual([]);
  // The open chat's message is not announced yet, because its text cannot be shown.
  expect(budi.incoming.map((one) => one.chatId)).toEqual([otherId]);
  await during(ani.chats.send(otherId, 'Late'));
  // A request without an answer ends after 20 seconds.
  expect(await secondsUntil(() => shows(budi, otherId, 'Late'))).toBeLessThan(23);
  expect(await secondsUntil(() => shows(budi, chatId, 'Early'))).toBeLessThan(60);
  await world.pass(5000);
  // The open chat is announced once despite its failed reads, the other chat once for each of its
  // two messages.
  expect(budi.incoming.map((one) => one.chatId).sort()).toEqual([chatId, otherId, otherId].sort());
});

// A quick error and a missing answer are both tried, since the app may notice the second only much
// later.
test.each([{ status: 500 }, { delayMs: 3_600_000 }])(
  'the next chat that is opened does not wait because the first could not be read (%o)',
  async (fault) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    const nextId = await during(ani.chats.createGroup('Trip', [budi.userId]));
    for (let count = 0; count < GROUPS; count++) {
      const id = await during(ani.chats.createGroup(`Group ${count}`, [budi.userId]));
      await during(budi.chats.setStorage(id, 'device'));
    }
    await world.pass(5000);
    budi.kill();
    for (const { id } of ani.rows) await during(ani.chats.send(id, 'News'));
    const path = `/v1/conversations/${chatId}/messages`;
    // Only the first chat's messages are affected. With 100 times the fault outlasts every retry
    // in the test, so the next chat cannot profit from a recovery.
    await world.service.control('/fault', { method: 'GET', path, times: 100, ...fault });
    slowLine(budi);
    budi.open(chatId);
    budi.start();
    await world.pass(6000);
    budi.open(nextId);
    expect(await secondsUntil(() => budi.row(nextId)!.loadedSeq)).toBeLessThan(5);
  },
);

test('without an event stream, new texts do not wait either', async () => {
  const { world, during } = people;
  const { fetch } = world.network;
  // Set before afterAbsence, so the setup already runs without a stream. The rejection looks like
  // a failed connection, not like an answer from the server.
  vi.spyOn(world.network, 'fetch').mockImplementation((address, init) => {
    const isStream = address.includes('/v1/events');
    return isStream ? Promise.reject(new TypeError('no stream')) : fetch(address, init);
  });
  const { ani, budi, chatId } = await afterAbsence({ isClosed: true });
  await secondsUntil(() => shows(budi, chatId, 'Early'));
  await world.pass(3000);
  await during(ani.chats.send(chatId, 'Late'));
  expect(await secondsUntil(() => shows(budi, chatId, 'Late'))).toBeLessThan(10);
});

test('meanwhile quiet groups keep their place, and the open chat does not count as unread', async () => {
  const { world } = people;
  const { ani, budi, chatId, groups } = await afterAbsence({ isClosed: true, withNews: 15 });
  await world.pass(1000);
  // These are the groups that afterAbsence has left without news.
  const quiet = groups.slice(0, 15);
  const places = () => quiet.map((id) => [budi.row(id)?.activity, budi.row(id)?.listTime]);
  const before = places();
  budi.open(chatId);
  await secondsUntil(() => shows(budi, chatId, 'Early') && budi.row(chatId)!.unread === 0);
  void ani.chats.send(chatId, 'Late');
  // Looks every 100 ms for 25 seconds, so that even a short jump of a row or a brief unread mark
  // fails the test.
  for (let at = 0; at < 250; at++) {
    await world.pass(100);
    expect([budi.row(chatId)!.unread, places()]).toEqual([0, before]);
  }
});

test('lively encrypted groups do not keep the others from catching up', async () => {
  const { world } = people;
  const { ani, budi, groups } = await afterAbsence({ isClosed: true });
  const others = groups.slice(0, 25);
  let seconds = 0;
  for (; seconds < 120 && !others.every((id) => shows(budi, id, 'News')); seconds++) {
    // One of the last five groups gets a message each second, so each of them every five seconds:
    // at second 7 it is group 27. The first 25 get nothing more and must still have their turn.
    void ani.chats.send(groups[25 + (seconds % 5)]!, 'More');
    await world.pass(1000);
  }
  expect(seconds).toBeLessThan(70);
});

test.each([false, true])(
  'encrypted groups catch up while the open chat is lively and slow to read (no answer: %s)',
  async (isUnanswered) => {
    const { world } = people;
    const withNews = 12;
    const absence = { isClosed: true, withNews, requestMs: 3000 };
    const { ani, budi, chatId, groups } = await afterAbsence(absence);
    const { fetch } = world.network;
    vi.spyOn(world.network, 'fetch').mockImplementation(async (address, init) => {
      const isHistory = address.includes(`${chatId}/messages?`);
      // The signal is passed on so that the app can give up the request; the delay would otherwise
      // hold it for the full hour.
      if (isUnanswered && isHistory) await delay(3_600_000, init?.signal);
      return fetch(address, init);
    });
    budi.open(chatId);
    const isAllShown = () => groups.slice(-withNews).every((id) => shows(budi, id, 'News'));
    const seconds = await secondsUntil(() => {
      // Sent before each check, so the open chat gets a new message every second for as long as
      // the groups need.
      void ani.chats.send(chatId, 'More');
      return isAllShown();
    });
    // A request without an answer ends after 20 seconds.
    expect(seconds).toBeLessThan(isUnanswered ? 160 : 40);
  },
);

test('a long backlog of encrypted messages opens even if more keep coming', async () => {
  const { world, during } = people;
  const { ani, budi, groups } = await afterAbsence({ isClosed: true, each: 12 });
  // 240 steps of 333 ms make about 80 seconds. Each of the 30 groups gets another message about
  // every 10 seconds, on top of its backlog of twelve.
  for (let at = 0; at < 240; at++) {
    void ani.chats.send(groups[at % GROUPS]!, 'More');
    await world.pass(333);
  }
  const stored = await Promise.all(groups.map((id) => during(budi.store.list(id))));
  // Looks into the store and not at the rows: a group passes if at least one text of its backlog
  // was stored in readable form.
  expect(stored.filter((rows) => !rows.some(({ body }) => body === 'News'))).toEqual([]);
});

test('opening a chat during the first pass does not bring the saved list back', async () => {
  const { world } = people;
  const { budi, chatId, groups } = await afterAbsence({ isClosed: true });
  const { list } = budi.store;
  vi.spyOn(budi.store, 'list').mockImplementation(async (...args) => {
    const rows = await list(...args);
    // The rows are read first and handed over 300 ms later. That gives the first pass time to show
    // a newer list before the stored rows are used.
    await sleep(300);
    return rows;
  });
  const unread: number[] = [];
  const activity = groups.map(() => 0);
  for (let at = 0; at < 5000; at += 50) {
    // The loop moves in steps of 50, and both times must be multiples of it or the chat is never
    // opened or closed.
    if (at === 2800) budi.open(groups[0]);
    if (at === 3500) budi.open(undefined);
    await world.pass(50);
    unread.push(budi.row(chatId)?.unread ?? 0);
    for (const [index, id] of groups.entries()) {
      const now = budi.row(id)?.activity ?? 0;
      // An activity that goes back would mean that the older, saved row has replaced a newer one.
      expect(now).toBeGreaterThanOrEqual(activity[index]!);
      activity[index] = now;
    }
  }
  // Once the new message counts as unread, the count may not fall back to 0. If it had stayed 0
  // throughout, indexOf would give -1 and slice would leave the last 0, which fails as well.
  expect(unread.slice(unread.indexOf(1))).not.toContain(0);
});

test('a message that is removed right after the start does not return to the chat list', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  for (const text of ['First', 'Second']) await during(ani.chats.send(chatId, text));
  await world.pass(60_000);
  const last = (await during(budi.store.list(chatId))).at(-1)!;
  budi.kill();
  const { getMeta } = budi.store;
  vi.spyOn(budi.store, 'getMeta').mockImplementation(async (key) => {
    const value = await getMeta(key);
    // The value is read before the wait, so the caller works with what was stored before the
    // removal. The removal comes 200 ms after the start, within these 400 ms.
    if (key.startsWith('fetched')) await sleep(400);
    return value;
  });
  budi.start();
  await world.pass(200);
  void budi.chats.removeLocal(chatId, last.id);
  await world.pass(20_000);
  expect(budi.row(chatId)!.messages.at(-1)?.text).toBe('First');
});

test.each([{ each: 12 }, { isPlain: true }])(
  'no text waits until other chats are stored and acknowledged (%o)',
  async (absence) => {
    const { ani, budi, chatId } = await afterAbsence({ isClosed: true, ...absence });
    // Each text is sent only after the previous one is shown, so a single long wait anywhere in
    // the catching up breaks the limit.
    for (let count = 0; count < 8; count++) {
      void ani.chats.send(chatId, `Late ${count}`);
      expect(await secondsUntil(() => shows(budi, chatId, `Late ${count}`))).toBeLessThan(10);
    }
  },
);

test('while others catch up, the open chat stays read, keeps its place and its new settings', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const sealedId = await during(ani.chats.createGroup('Sealed', [budi.userId]));
  await during(ani.chats.enableE2EE(sealedId));
  await during(ani.chats.send(chatId, 'Old'));
  await world.pass(3 * 60_000);
  budi.open(chatId);
  await world.pass(10_000);
  slowLine(budi);
  const seen: string[] = [];
  let activity = 0;
  async function watch(ms: number) {
    for (let at = 0; at < ms; at += 100) {
      await world.pass(100);
      const row = budi.row(chatId)!;
      const state = `${row.unread} ${row.muted === true} ${row.activity < activity}`;
      // Only changes are noted: unread count, muted or not, and whether the activity went back. A
      // state that returns for a moment therefore adds entries.
      if (seen.at(-1) !== state) seen.push(state);
      activity = row.activity;
    }
  }
  void ani.chats.send(chatId, 'Theirs');
  await watch(7000);
  void budi.chats.send(chatId, 'Own');
  // Muted while the slow line is busy, so an answer that was asked for earlier can still carry the
  // old setting.
  void budi.chats.setMuted(chatId, true);
  for (let at = 0; at < 20; at++) {
    void ani.chats.send(sealedId, 'News');
    await watch(1500);
  }
  // Exactly one change is allowed, from not muted to muted, with no unread message and no step
  // back in between.
  expect(seen).toEqual(['0 false false', '0 true false']);
});
