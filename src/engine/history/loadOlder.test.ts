/*
 * Runs the engine in a simulated world, where time moves on when a test lets it pass and the
 * network can be cut off. Chats are filled through the API, opened and paged back, and then the
 * rows that the user would see are checked. The cases cover paging offline, changes to older
 * messages, reopening a chat and gaps left by late pulls.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const idOf = (n: number) => `message${String(n).padStart(5, '0')}`;

/**
 * Messages go straight through the API, so they don't depend on the engine's own sending. The
 * storage is switched first, so that it applies to all of them. `rows` looks the chat up on every
 * call, because a row is replaced when it changes.
 */
async function longChat(count: number, { isDeviceKept = false, isOpen = true } = {}) {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  if (isDeviceKept) await during(ani.chats.setStorage(chatId, 'device'));
  for (let n = 1; n <= count; n++) await during(ani.api.send(chatId, idOf(n), `Text ${n}`));
  if (isOpen) ani.open(chatId);
  await world.pass(30_000);
  return { ani, chatId, rows: () => ani.row(chatId)!.messages };
}

test('stored older messages can be loaded without a network', async () => {
  const { world, during } = people;
  const { ani, chatId, rows } = await longChat(120, { isDeviceKept: true });
  expect(rows()).toHaveLength(100);
  // From here on, the page has to come from the store, which the reader asks first for a chat kept
  // on the device.
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await during(ani.chats.loadOlder(chatId));
  expect(rows().filter(({ kind }) => kind === 'text')).toHaveLength(120);
});

test.each([
  { when: 'that is first opened', restart: false },
  { when: 'in an app that was started', restart: true },
])(
  'a chat on this device $when without a network shows all of its history',
  async ({ restart }) => {
    const { world, during } = people;
    const { ani, chatId, rows } = await longChat(120, { isDeviceKept: true, isOpen: false });
    world.network.conditions = { ...RELIABLE, lostRequests: 1 };
    if (restart) {
      ani.kill();
      ani.start();
      await world.pass(1000);
    }
    ani.open(chatId);
    await world.pass(1000);
    expect(rows()).toHaveLength(100);
    // The stored view reads 100 messages, fewer than the chat has, so there must be more to load.
    expect(ani.row(chatId)).toMatchObject({ loadedSeq: expect.any(Number), hasOlder: true });
    await during(ani.chats.loadOlder(chatId));
    const texts = () => rows().filter(({ kind }) => kind === 'text');
    expect(texts()).toHaveLength(120);
    world.network.conditions = RELIABLE;
    // The passes that follow reload the newest messages and must not drop the older page.
    await world.pass(60_000);
    expect(texts()).toHaveLength(120);
  },
);

test('changes to messages in an older page survive a reload', async () => {
  const { world, during } = people;
  const { ani, chatId, rows } = await longChat(70);
  await during(ani.chats.loadOlder(chatId));
  // Longer than the refresh delay after a page, so that pass doesn't mix with the changes below.
  await world.pass(2000);
  await during(ani.chats.removeLocal(chatId, idOf(1)));
  ani.chats.remove(chatId, [idOf(2)]);
  ani.chats.edit(chatId, idOf(3), 'Edited');
  ani.chats.react(chatId, idOf(4), '👍', 4);
  await world.pass(30_000);
  // Message 1 is gone from this device, so the list starts with message 2, which stays as a
  // deleted one.
  expect(rows().slice(0, 3)).toMatchObject([
    { id: idOf(2), deleted: true },
    { id: idOf(3), text: 'Edited', edited: true },
    { id: idOf(4), reactions: { '👍': ['me'] } },
  ]);
});

test('a chat that is opened again shows older messages as others have changed them', async () => {
  const { world, during } = people;
  const { ani, chatId, rows } = await longChat(70);
  await during(ani.chats.loadOlder(chatId));
  await world.pass(2000);
  expect(rows()[0]).toMatchObject({ text: 'Text 1' });
  ani.open(undefined);
  // As on another device.
  await during(ani.api.edit(chatId, idOf(1), 'Edited'));
  ani.open(chatId);
  await world.pass(2000);
  // Reopening dropped the older pages, so message 1 is read from the server again.
  await during(ani.chats.loadOlder(chatId));
  expect(rows()[0]).toMatchObject({ text: 'Edited' });
});

test('all messages can be reached that were pulled after the user had written in the chat', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  ani.kill();
  for (let n = 1; n <= 120; n++) await during(budi.api.send(chatId, idOf(n), `Text ${n}`));
  const path = `/v1/conversations/${chatId}/messages`;
  // The first two reads of the messages fail, so "Hello" can be stored before the 120 earlier ones
  // are pulled. The store then has a new message above a gap.
  await world.service.control('/fault', { method: 'GET', path, status: 500, times: 2 });
  ani.start();
  await world.pass(1000);
  await during(ani.chats.send(chatId, 'Hello'));
  ani.open(chatId);
  await world.pass(30_000);
  await during(ani.chats.loadOlder(chatId));
  expect(ani.row(chatId)!.messages.filter(({ kind }) => kind === 'text')).toHaveLength(121);
});

test('what was read stays when the chat is reopened just after the connection was lost', async () => {
  const { world, during } = people;
  const { ani, chatId, rows } = await longChat(150);
  await during(ani.chats.loadOlder(chatId));
  const shown = rows().length;
  expect(shown).toBeGreaterThan(100);
  ani.open(undefined);
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await world.pass(500);
  ani.open(chatId);
  await world.pass(60_000);
  // The cached pages were dropped on reopening, but the rows stay until the newest page can be
  // read.
  expect(rows()).toHaveLength(shown);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  // Paging starts over after the reconnect, so this loads until nothing older is left. A count of
  // exactly 150 rules out gaps and duplicates.
  while (await during(ani.chats.loadOlder(chatId)));
  expect(rows().filter(({ kind }) => kind === 'text')).toHaveLength(150);
});
