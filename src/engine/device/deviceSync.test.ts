/*
 * Runs simulated phones against a simulated server and checks what ends up in a device's store, in
 * the rows shown or on the server. Slowed store calls, server faults, delayed answers and restarts
 * put one step of a sync in the way of another. `during` awaits an action inside the simulation
 * and `world.pass` lets its time go on, so the order and length of these calls decide which
 * overlap a test creates.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import { createLiveChats } from '#/engine/createLiveChats';
import { resolveStars } from '#/model/marks/resolveStars';
import { openLocalStore } from '#/store/openLocalStore';
import type { LocalStore } from '#/store/types';
import { headlessClient } from '#test/headlessClient';
import { createPeople, type People } from '#test/simulation/people';
import { ADDRESS } from '#test/simulation/world';
import { fetchedKey } from './checkpoints';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * Budi's phone pulls a file while each call of this function of his store takes ten seconds. Citra,
 * who used the phone before him, is in the same group.
 */
async function pullSlowly(slow: 'list' | 'putMedia') {
  const { world, during, phone } = people;
  const ani = await phone('Ani', '+628110000001');
  const { auth, chat: api, signIn } = headlessClient(ADDRESS);
  const citra = await during(signIn('+628110000003'));
  const groupId = await during(ani.chats.createGroup('Trip', [citra.id]));
  // Storage is chosen per member, so the same client sets it twice: here for Citra, and again once
  // Budi has signed in.
  await during(api.setSettings(groupId, null, 'device'));
  await during(auth.logout());
  const budi = await during(signIn('+628110000002'));
  await during(ani.chats.addMembers(groupId, [budi.id]));
  await during(api.setSettings(groupId, null, 'device'));
  const file = { body: new Uint8Array(9), name: 'a.txt', type: 'text/plain', size: 9 };
  ani.chats.sendFile(groupId, file);
  await world.pass(2000);

  const store = openLocalStore(budi.id, `shared phone, slow ${slow}`);
  const call: (...args: never[]) => Promise<unknown> = store[slow];
  // The wait comes before the real call, so nothing is written yet if the account ends within
  // these ten seconds. The original `store` is what the helper returns, so a test's own reads and
  // `wipe` are not slowed.
  const slowly = (...args: never[]) => sleep(10_000).then(() => call(...args));
  const local = { ...store, [slow]: slowly } as LocalStore;
  const input = { api, local, meId: budi.id, enabled: true, setChats() {}, isVisible: () => true };
  const engine = createLiveChats(input);
  const signOut = async () => {
    // The session ends before the engine stops, so a pull can still be under way when the client
    // changes accounts.
    await during(auth.logout());
    engine.stop();
  };
  return { store, signIn, signOut, citra, groupId };
}

test('a pull that outlives its account acknowledges nothing for the next one', async () => {
  const { world, during } = people;
  const { signIn, signOut, citra, groupId } = await pullSlowly('putMedia');
  // After five of the ten seconds the file is not stored yet. The 20 seconds after the next
  // sign-in are enough for the old pull to reach its acknowledgement.
  await world.pass(5000);
  await signOut();
  await during(signIn('+628110000003'));
  await world.pass(20_000);
  const [message] = world.service.state.chats.get(groupId)!.messages.slice(-1);
  // An acknowledgement sent with the client's new session would count as Citra's and take her out
  // of `keptFor`, although she has stored nothing.
  expect([...message!.keptFor]).toContain(citra.id);
});

test('a pull that outlives its account stores nothing, because the store may be erased', async () => {
  const { world, during } = people;
  const { store, signOut } = await pullSlowly('list');
  await world.pass(15_000);
  await signOut();
  await during(store.wipe());
  // A minute leaves time for several slowed calls in a row, so a late write to the erased store
  // would show up.
  await world.pass(60_000);
  expect(await store.chatIds()).toEqual([]);
});

test('an own text does not hide the earlier ones that a device has not pulled before its restart', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  budi.kill();
  const group = await during(ani.chats.createGroup('Trip', [budi.userId]));
  // Set on the server directly, because Budi's phone is off and must first meet this chat as a
  // device-kept one.
  world.service.state.chats.get(group)!.members.get(budi.userId)!.storage = 'device';
  await during(ani.chats.send(group, 'Meet at noon'));
  const path = `/v1/conversations/${group}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 500 });
  budi.start();
  // A first failure makes the chat wait 3000 * 2 ** 0 = 3000 ms, so after one second the earlier
  // text is still missing when the own one is stored. Only the checkpoint saved before that tells
  // the restarted engine to pull it; the newest stored message would hide the gap.
  await world.pass(1000);
  await during(budi.chats.send(group, 'Hello'));
  budi.kill();
  budi.start();
  await world.pass(5000);
  const bodies = (await budi.store.list(group)).map(({ body }) => body);
  expect(bodies.slice(-2)).toEqual(['Meet at noon', 'Hello']);
});

test('own texts stay readable when they are pulled while their copies are being stored', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(8000);
  ani.writeMs = 60;
  // Not awaited, so that the three posts, the slow writes of their copies and the pull caused by
  // Budi's text overlap.
  for (const text of ['One', 'Two', 'Three']) void ani.chats.send(chatId, text);
  void budi.chats.send(chatId, 'Hi');
  // Looks every 50 ms for ten seconds, because a locked row might show only briefly before the own
  // copy replaces it.
  for (let turn = 0; turn < 200; turn++) {
    await world.pass(50);
    expect(ani.row(chatId)!.messages.filter(({ locked }) => locked)).toEqual([]);
  }
  expect(ani.row(chatId)!.messages.at(-1)).toMatchObject({ text: 'Three', status: 'sent' });
});

test('after a pull and a restart, the same sealed copy does not open again', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  // While Budi is paused, his client can fetch the sealed copy without his engine opening it
  // first.
  budi.chats.pause();
  await during(ani.chats.send(chatId, 'Secret'));
  const copy = (await during(budi.api.messages(chatId, 0, 1))).at(-1)!;
  budi.chats.resume();
  await world.pass(3000);
  expect(await budi.store.list(chatId, 1)).toMatchObject([{ id: copy.id, body: 'Secret' }]);

  // The restart drops what was held in memory, so the refusal to open the copy again must come
  // from what the device has saved.
  budi.kill();
  budi.start();
  const sender = { userId: ani.userId, deviceId: copy.fromDevice! };
  const opening = during(budi.e2ee.open(sender, copy.body));
  await expect(opening).rejects.toMatchObject({ name: 'E2EEError' });
});

test('an own text that is pulled before the answer to its post arrives stays readable', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  // Taken before the spy replaces it; otherwise the mock would call itself.
  const { fetch } = world.network;
  vi.spyOn(world.network, 'fetch').mockImplementation(async (address, init) => {
    const response = await fetch(address, init);
    // The server has already handled the post, but its answer is held back for 600 ms, so a pull
    // can bring the message first.
    if (init?.method === 'POST' && address.endsWith('/messages')) await sleep(600);
    return response;
  });
  // After the pull has stored the message, its next read takes so long that the own copy is stored.
  const { put, getMeta } = ani.store;
  vi.spyOn(ani.store, 'put').mockImplementationOnce(async (...args) => {
    await put(...args);
    // Set up only once `put` has finished, so the slowed read is the first one after the message
    // was stored.
    vi.spyOn(ani.store, 'getMeta').mockImplementationOnce(async (key) => {
      await sleep(1000);
      return getMeta(key);
    });
  });
  await during(ani.chats.send(chatId, 'Mine'));
  await world.pass(5000);
  await during(ani.chats.setMuted(chatId, true));
  await world.pass(1000);
  expect(ani.row(chatId)!.messages.at(-1)).toMatchObject({ text: 'Mine' });
});

test('a text that is sealed while a pass still takes its chat for plain can be read', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(5000);
  const path = `/v1/conversations/${chatId}/messages`;
  // The pull for "Plain" is held for three seconds, during which the chat is encrypted and
  // "Sealed" is sent. If its answer holds sealed rows above the `lastSeq` this pass knows, `pull`
  // leaves them out, and the next pass opens them in order.
  await world.service.control('/fault', { method: 'GET', path, delayMs: 3000 });
  await during(ani.chats.send(chatId, 'Plain'));
  await world.pass(1000);
  await during(ani.chats.enableE2EE(chatId));
  await during(ani.chats.send(chatId, 'Sealed'));
  await world.pass(5000);
  const stored = await budi.store.list(chatId);
  expect(stored.map(({ body }) => body)).toEqual(['Plain', 'e2ee:on', 'Sealed']);
});

test('a plain text that the server delivers in an encrypted chat is not stored', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  budi.kill();
  await during(ani.chats.send(chatId, 'Sealed'));
  const forged = world.service.state.chats.get(chatId)!.messages.at(-1)!;
  // Changed while Budi is off, so his phone only ever receives the plain version.
  Object.assign(forged, { body: 'Forged', sealed: undefined });
  budi.start();
  await world.pass(5000);
  // A row for the message is kept, but with an empty body and an error in place of the plain text.
  expect(await budi.store.list(chatId, 1)).toMatchObject([
    { id: forged.id, body: '', enc: true, sealedErr: 'unsealed' },
  ]);
});

test('the starred list shows what others have deleted and edited in a chat that was closed', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  ani.open(chatId);
  budi.open(chatId);
  for (const text of ['One', 'Two', 'Three']) await during(budi.chats.send(chatId, text));
  await world.pass(4000);
  // Closes the chat, so the later changes must reach the list without its history being read
  // again.
  ani.open();
  // Collected before the removal, while all three rows are still there to take ids and `seq`
  // values from.
  const stars = ani.row(chatId)!.messages.map(({ id, seq }) => ({ chatId, id, seq: seq!, at: '' }));
  const [one, two] = stars;
  budi.chats.remove(chatId, [one!.id], undefined, () => one!.seq);
  budi.chats.edit(chatId, two!.id, 'Two!');
  await world.pass(4000);
  const { items, gone } = await resolveStars(stars, ani.rows, ani.store, ani.userId);
  expect(items.map(({ msg }) => msg?.text)).toEqual(['Two!', 'Three']);
  expect(gone).toEqual([one]);
});

test('a checkpoint above the end of the chat holds back messages until the next start only', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.api.setSettings(chatId, null, 'device'));
  await during(ani.chats.send(chatId, 'One'));
  await world.pass(3000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 500 });
  await during(ani.chats.send(chatId, 'Two'));
  await world.pass(500);
  await during(budi.chats.send(chatId, 'Three'));
  budi.kill();
  // The largest number that `asSeq` accepts, so it counts as a valid checkpoint. It must be
  // written while the engine is off, because a checkpoint already in memory is not read again. At
  // the start it exceeds `lastSeq`, and `loadStoredState` sets it back to 0.
  await budi.store.setMeta(fetchedKey(chatId), '9007199254740991');
  budi.start();
  await world.pass(5000);
  const bodies = (await budi.store.list(chatId)).map(({ body }) => body);
  expect(bodies).toEqual(['One', 'Two', 'Three']);
});
