/*
 * Runs simulated devices against a simulated service, and checks what their sync passes show and
 * request. `beforeEach` creates new people for each test, and their `world` holds the service, the
 * network and the passing of time. A test creates accounts or a pair of users, slows down requests
 * through `/fault`, and moves time on with `pass`. It then looks at a device's rows or at the
 * requests made, at moments when the slowed work must still be running or must be done.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';
import { SAVED_LIST } from './savedList';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * The high `times` keeps the delay in force for a whole test, however many passes repeat the
 * request.
 */
const slow = (path: string, delayMs: number) =>
  people.world.service.control('/fault', { method: 'GET', path, delayMs, times: 1000 });
const HISTORY = '/v1/conversations/*/messages';

/** Creates the accounts of Ani and the writers. Returns their ids. */
async function aniAndWriters(count: number): Promise<string[]> {
  const writers = Array.from({ length: count }, (_, at) => ({ name: `Person ${at}` }));
  const accounts = [{ name: 'Ani', phone: '+628110000001' }, ...writers];
  const made = await people.world.service.control('/reset', { people: accounts });
  // Callers take the first id as Ani's, so this relies on the ids coming back in the order of
  // `accounts`.
  return (made as { people: { id: string }[] }).people.map(({ id }) => id);
}

/** Each writer sends Ani a text, in a chat that she keeps on her device. */
async function writeToAni([me, ...writers]: string[]) {
  const { service, pass } = people.world;
  for (const id of writers) {
    const say = { id, do: 'say', to: me, text: `I am ${id}` };
    const { conversationId } = (await service.control('/person', say)) as {
      conversationId: string;
    };
    const { members } = service.state.chats.get(conversationId)!;
    // Set directly in the service's state and for both members, so no device has to make the
    // change.
    for (const member of members.values()) member.storage = 'device';
    // The second between writers gives the chats different times. The last writer's chat is thus
    // the newest, which the tests rely on for the order of the list.
    await pass(1000);
  }
}

test('a new device lists its chats before it has pulled them', async () => {
  const { world, during, phone } = people;
  const [me, ...others] = await aniAndWriters(40);
  await writeToAni([me!, ...others]);
  // Keeps the pull of 40 chats going long enough to look at the rows before it ends.
  await slow(HISTORY, 1000);
  const ani = await phone('Ani', '+628110000001');
  expect(await people.requests(/GET .*conversations$/)).toHaveLength(1);
  // `goLive` comes after `syncStores` in the pass, so rows that show while this is false were
  // painted before the pull was over.
  expect(ani.chats.live).toBe(false);
  const early = ani.rows;
  expect(early.map(({ messages }) => messages[0]?.text)).toEqual(
    others.map((id) => `I am ${id}`).reverse(),
  );
  expect(early.every(({ unread }) => unread === 1)).toBe(true);

  // Changes that the user makes during the pull are kept, and the opened chat gets loaded.
  const [opened, pinned] = [early[30]!.id, early[35]!.id];
  ani.open(opened);
  await during(ani.chats.setPinned(pinned, true));
  await slow('/v1/conversations', 500);
  const seen = new Set<unknown>();
  for (let turns = 0; turns < 500; turns++) {
    await world.pass(100);
    // Collects the value at every turn, 500 × 100 ms = 50 s in all. If a merge dropped the pin
    // even briefly, the set would hold a second value.
    seen.add(ani.row(pinned)?.pinned);
  }
  expect([...seen]).toEqual([true]);
  expect(ani.chats.live).toBe(true);
  // `[{}]` matches a list of exactly one message, whatever is in it.
  expect(ani.row(opened)).toMatchObject({ unread: 0, hasOlder: false, messages: [{}] });
  expect(ani.row(opened)?.loadedSeq).toBeGreaterThan(0);
  expect(ani.rows.map(({ activity }) => activity)).toEqual(early.map(({ activity }) => activity));
  // Messages from before the device's first sync must not be announced as new.
  expect(ani.incoming).toEqual([]);
});

/** Every write takes this long, one after another. */
function slowWrites({ store }: Device, ms: number) {
  const inTurn = createSerial();
  // Taken before the store is changed, or the wrappers would call themselves.
  const { put, setMeta } = store;
  const slowly = <T>(write: () => Promise<T>) => inTurn(() => sleep(ms).then(write));
  Object.assign(store, {
    put: (...args: Parameters<typeof put>) => slowly(() => put(...args)),
    setMeta: (...args: Parameters<typeof setMeta>) => slowly(() => setMeta(...args)),
  });
}

test('chats are pulled four at a time, and none while the server asks to wait', async () => {
  const { world, phone, requests } = people;
  const everybody = await aniAndWriters(40);
  await writeToAni(everybody);
  const ani = await phone('Ani', '+628110000001');
  await world.pass(5000);
  ani.kill();
  await writeToAni(everybody);
  // Leaves the delays set below as the ones that count, so that the times can be calculated.
  world.network.conditions = { ...RELIABLE, maxDelayMs: 0 };
  const limited = { method: 'GET', path: HISTORY, status: 429, retryAfter: 5, delayMs: 80 };
  await world.service.control('/fault', limited);
  await world.service.control('/fault', { path: '/v1/*', delayMs: 80, times: 1000 });
  slowWrites(ani, 15);
  // The result is dropped: this clears what was recorded so far, so that the counts below start
  // with the restart.
  await requests(/./);
  ani.start();
  await world.pass(5000);
  // The first four reads leave together and one is told to wait 5 s. That answer takes 80 ms
  // itself, so the wait ends after this moment and a fifth read would mean that it was ignored.
  expect(await requests(/GET .*messages/)).toHaveLength(4);
  // One after another, the 40 chats would take 7 seconds.
  await world.pass(2500);
  // A read and an ack of 80 ms each and a write of 15 ms make 175 ms a chat, or 7 s for 40. Here
  // only about 2.4 s are left after the wait.
  expect(await requests(/POST .*ack/)).toHaveLength(40);
});

test('what the user does in one chat reads that chat again, and not the whole list', async () => {
  const { world, during, requests } = people;
  const { ani, budi, chatId } = await people.pair();
  const otherId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  for (const text of ['One', 'Two']) await during(budi.chats.send(chatId, text));
  // Each device has just read its whole list, as it does once a minute.
  await world.pass(80_000);
  await requests(/./);
  // Both are functions because the rows change between steps: `edit` and `delete` must find the
  // message that `send` has just added.
  const first = () => ani.row(chatId)!.messages.find(({ kind }) => kind === 'text')!;
  const own = () => ani.row(chatId)!.messages.findLast(({ from }) => from === 'me')!;
  const steps: Record<string, () => unknown> = {
    open: () => ani.open(chatId),
    send: () => during(ani.chats.send(chatId, 'Three')),
    react: () => ani.chats.react(chatId, first().id, '👍', first().seq),
    edit: () => ani.chats.edit(chatId, own().id, 'Four'),
    older: () => during(ani.chats.loadOlder(chatId)),
    delete: () => ani.chats.remove(chatId, [own().id], undefined, () => own().seq),
    'open another': () => ani.open(otherId),
    'mark as read': () => ani.chats.markRead(chatId),
  };
  const lists: Record<string, string[]> = {};
  for (const [name, step] of Object.entries(steps)) {
    await step();
    // Eight such waits make 12 s, well within the minute after which a list would be read anyway.
    await world.pass(1500);
    const read = await requests(/^GET .*conversations$/);
    // Recorded under the step's name, so a failure tells which action read the list.
    if (read.length > 0) lists[name] = read;
  }
  expect(lists).toEqual({});
  expect(ani.row(chatId)).toMatchObject({ unread: 0 });
});

test('after an absence with news, the list is transferred once', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(3000);
  budi.kill();
  await during(ani.chats.send(chatId, 'Hello'));
  // With Ani stopped too, the requests logged from here on are Budi's.
  ani.kill();
  const log = (await world.service.control('/log')) as { path: string; status?: number }[];
  // `log` is the service's own growing array, not a copy, so slicing it later from this length
  // gives the newer entries.
  const before = log.length;
  budi.start();
  await world.pass(1000);
  expect(budi.row(chatId)).toMatchObject({ unread: 1, messages: [{ text: 'Hello' }] });
  await world.pass(9000);
  const lists = log.slice(before).filter(({ path }) => path === '/v1/conversations');
  // The first read brings the news. The second is answered with 304, which carries no list.
  expect(lists.map(({ status }) => status)).toEqual([200, 304]);
  expect(log.slice(before).filter(({ path }) => path.endsWith('/ack'))).toHaveLength(1);
});

test('a sealed message moves its chat up at once, but shows only after it is opened', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  budi.kill();
  // Without a saved list, the early row can only come from what the server sends after the start.
  await budi.store.setMeta(SAVED_LIST, null);
  await during(ani.chats.send(chatId, 'Secret'));
  await slow(HISTORY, 5000);
  budi.start();
  await world.pass(2000);
  const early = budi.row(chatId);
  expect(early).toMatchObject({ unread: 1, messages: [] });
  await world.pass(10_000);
  const { activity, listTime } = early!;
  // Opening the message adds its text but must not move the chat again or count it twice.
  expect(budi.row(chatId)).toMatchObject({ activity, listTime, unread: 1 });
  expect(budi.row(chatId)?.messages.map(({ text }) => text)).toEqual(['Secret']);
});

test('after a long absence, messages show while attachments are still being pulled', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const group = () => during(ani.chats.createGroup('Trip', [budi.userId]));
  const [onDevice, onServer] = [await group(), await group()];
  for (const id of [chatId, onDevice]) await during(budi.chats.setStorage(id, 'device'));
  await world.pass(6000);
  budi.kill();
  for (const id of [onServer, onDevice, chatId]) {
    for (const text of ['One', 'Two']) await during(ani.chats.send(id, text));
    ani.chats.sendFile(id, { body: new Uint8Array(9), name: 'a.txt', type: 'text/plain', size: 9 });
    await world.pass(2000);
  }
  // Every download takes at least 10 s, so none has finished at the first check, 3 s after the
  // start.
  const first = { path: '/v1/media/*', delayMs: 10_000 };
  await world.service.control('/fault', first);
  await slow('/v1/media/*', 20_000);
  budi.open(chatId);
  budi.start();
  const shown = (id: string) => {
    const { messages = [], unread } = budi.row(id) ?? {};
    // Leaves out notices, so a fully loaded chat counts three: two texts and a file. A count of 1
    // is just the last message from the list.
    return [unread, messages.filter(({ kind }) => kind !== 'system').length];
  };
  await world.pass(3000);
  expect([chatId, onDevice, onServer].map(shown)).toEqual([
    [0, 3],
    [3, 1],
    [3, 1],
  ]);
  // This chat is kept on the server, so opening it loads all three messages while the pull for
  // `onDevice` still goes on.
  budi.open(onServer);
  await world.pass(10_000);
  expect([chatId, onDevice, onServer].map(shown)).toEqual([
    [0, 3],
    [3, 1],
    [0, 3],
  ]);
  // What the user changes meanwhile stays.
  await during(budi.chats.setMuted(onDevice, true));
  await world.pass(20_000);
  expect(budi.row(onDevice)).toMatchObject({ muted: true, unread: 3 });
  expect(budi.row(chatId)).toMatchObject({ unread: 0 });
});
