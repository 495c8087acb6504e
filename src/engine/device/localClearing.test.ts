/*
 * Checks what stays gone and what comes back when a user clears a chat, removes a message, forgets
 * a group or restores a backup. The tests place these actions at awkward moments: requests are
 * lost, writes are slow or fail because the storage is full, or the app ends halfway. They then
 * let simulated time pass and compare the rows that both people see, the device's store and what
 * the service still keeps. Network conditions stay as set until a test resets them, so the order
 * of these assignments decides what can be sent and when.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import { SAVED_LIST } from '#/engine/sync/savedList';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test('what was still unsent when the user cleared the chat is never sent, but what follows is', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  void ani.chats.send(chatId, 'Never mind');
  await world.pass(4000);
  // Slow writes stretch the clearing, so that "Hello" is sent 700 ms into it. It has to be told
  // apart from the older text, although both belong to the same chat.
  ani.writeMs = 500;
  const clearing = ani.chats.clearLocal(chatId);
  await world.pass(700);
  void ani.chats.send(chatId, 'Hello');
  await during(clearing);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  // Both sides are compared: Ani's own row must have lost the old text, and Budi must not have
  // received it.
  const texts = [ani, budi].map((one) => one.row(chatId)!.messages.map(({ text }) => text));
  expect(texts).toEqual([['Hello'], ['Hello']]);
});

test.each<[string, (device: Device, chatId: string) => Promise<void>]>([
  ['the history on this device is wiped', ({ store }) => store.wipe()],
  [
    'its chat can not be cleared',
    (device, chatId) => {
      // The full store makes the clearing reject, so this case covers a clearing that fails, and
      // the other one a wipe that succeeds.
      device.fillStore(1000);
      return device.chats.clearLocal(chatId);
    },
  ],
])('a text does not stay "sending" if %s meanwhile', async (_, work) => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  for (const text of ['One', 'Two']) void ani.chats.send(chatId, text);
  await world.pass(1000);
  // The failure is expected in the case of the full store; what matters is the state in which it
  // leaves the texts.
  await during(work(ani, chatId).catch(() => {}));
  await world.pass(40_000);
  const shown = () => ani.row(chatId)!.messages.map(({ text, status }) => [text, status]);
  expect(shown()).toEqual([
    ['One', 'failed'],
    ['Two', 'failed'],
  ]);
  world.network.conditions = RELIABLE;
  // Retrying takes the messages from the row, so this also shows that they are still there to be
  // retried, and in their old order.
  for (const message of ani.row(chatId)!.messages) ani.chats.retry(chatId, message);
  await world.pass(5000);
  expect(shown()).toEqual([
    ['One', 'sent'],
    ['Two', 'sent'],
  ]);
});

test('a text that the server has refused can be retried after its chat could not be cleared', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  // A status of 400 is an answer, unlike a lost request. The text is therefore marked as rejected
  // and not just as failed.
  await world.service.control('/fault', { method: 'POST', path: '*/messages', status: 400 });
  await during(ani.chats.send(chatId, 'Hello'));
  const shown = () => ani.row(chatId)!.messages[0]!;
  const refused = shown();
  expect(refused).toMatchObject({ status: 'failed', rejected: true });
  ani.fillStore(1000);
  await expect(during(ani.chats.clearLocal(chatId))).rejects.toThrow('full');
  // The whole message is compared, so a failed clearing may change neither its status nor its
  // `rejected` mark.
  expect(shown()).toEqual(refused);
});

test.each(['removed', 'cleared'])('a %s message leaves the saved chat list too', async (how) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  if (how === 'cleared') await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  await during(ani.chats.send(chatId, 'The code is 4711'));
  await world.pass(6000);
  const isSaved = async () => (await budi.store.getMeta(SAVED_LIST))!.includes('4711');
  // Without this check the later ones would prove nothing, as the text might not have reached the
  // saved list at all.
  expect(await isSaved()).toBe(true);
  const { id } = budi.row(chatId)!.messages.at(-1)!;
  // With the network cut, only the device itself can take the text out of the list, not a fresh
  // answer from the server.
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  const { removeLocal, clearLocal } = budi.chats;
  await during(how === 'removed' ? removeLocal(chatId, id) : clearLocal(chatId));
  expect(await isSaved()).toBe(false);
  world.network.conditions = RELIABLE;
  // Changing the chat and a minute online give the list reasons to be saved again, which must not
  // bring the text back.
  await during(budi.chats.setMuted(chatId, true));
  await world.pass(60_000);
  expect(await isSaved()).toBe(false);
});

test('what a full storage keeps from being discarded is still sent, in its order', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  // Ani's live connection is cut too, so that nothing keeps her device in touch with the server.
  await world.service.control('/stream', { user: ani.userId, do: 'drop' });
  const body = new TextEncoder().encode('list');
  ani.chats.sendFile(chatId, { body, name: 'list.txt', type: 'text/plain', size: body.length });
  void ani.chats.send(chatId, 'First');
  await world.pass(200_000);
  ani.fillStore(1000);
  const [file, text] = ani.row(chatId)!.messages;
  for (const { id } of [file!, text!]) {
    // Each removal has to report the full storage. Since nothing was discarded, both entries must
    // remain sendable.
    await expect(during(ani.chats.removeLocal(chatId, id))).rejects.toThrow('full');
  }
  world.network.conditions = RELIABLE;
  void ani.chats.send(chatId, 'Second');
  await world.pass(60_000);
  // The texts go out by themselves once the network is back, but the file has to be retried by
  // hand. This is why it arrives last, although it was queued first.
  ani.chats.retry(chatId, file!);
  await world.pass(5000);
  budi.open(chatId);
  await world.pass(5000);
  const shown = budi.row(chatId)!.messages.map((row) => row.fileName ?? row.text);
  expect(shown).toEqual(['First', 'Second', 'list.txt']);
});

test('a message that is cleared before it was pulled leaves the chat list and the server', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  const path = `/v1/conversations/${chatId}/messages`;
  // Budi's device can't pull the message, so it knows of it only through the chat list.
  await world.service.control('/fault', { method: 'GET', path, status: 500 });
  await during(ani.chats.send(chatId, 'The code is 4711'));
  await world.pass(1000);
  // The one message shown here is the preview from the chat list, which the clearing has to cover
  // as well.
  expect(budi.row(chatId)!.messages).toHaveLength(1);
  await during(budi.chats.clearLocal(chatId));
  await world.pass(10_000);
  expect(budi.row(chatId)!.messages).toEqual([]);
  const kept = world.service.state.chats
    .get(chatId)!
    .messages.flatMap(({ keptFor }) => [...keptFor]);
  // The server must not go on keeping the message for a user who has cleared it unseen.
  expect(kept).not.toContain(budi.userId);
  // A restart builds the row anew, so a preview left in a saved list or on the server would show
  // up now.
  budi.kill();
  budi.start();
  await world.pass(10_000);
  expect(budi.row(chatId)!.messages).toEqual([]);
});

test.each([false, true])(
  'a chat that is cleared offline, before its news was pulled, leaves the server (restart: %s)',
  async (isRestarted) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    await during(budi.chats.setStorage(chatId, 'device'));
    await world.pass(10_000);
    // No pull gets through, so the 250 messages that follow stay unknown to Budi's store when he
    // clears the chat.
    const pull = vi.spyOn(budi.api, 'messages').mockRejectedValue(new Error('lost'));
    for (let at = 0; at < 250; at++) void ani.chats.send(chatId, `${at}`);
    await world.pass(10_000);
    // Offline without an end: the clearing can't be reported until this entry is removed below. In
    // the restart case it must also outlive the app.
    world.network.offlineUntil.set(budi.id, Number.POSITIVE_INFINITY);
    await during(budi.chats.clearLocal(chatId));
    if (isRestarted) {
      budi.kill();
      budi.start();
    }
    await world.pass(5000);
    await people.requests(/./);
    // Pulls work again before the device is back online, so its first attempt already gets a real
    // answer.
    pull.mockRestore();
    world.network.offlineUntil.clear();
    await world.pass(90_000);
    const { messages } = world.service.state.chats.get(chatId)!;
    expect(messages.filter(({ keptFor }) => keptFor.has(budi.userId))).toEqual([]);
    // A single request for 250 waiting messages: what was cleared is not fetched page by page just
    // to be thrown away.
    expect(await people.requests(/GET .*messages/)).toHaveLength(1);
    expect(budi.row(chatId)).toMatchObject({ messages: [], unread: 0 });
  },
);

test('after a chat was cleared, new messages show although the server clock was set back', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(4000);
  await during(budi.chats.clearLocal(chatId));
  // The next message is dated a minute before the clearing. It shows because what was cleared is
  // recognised by sequence number and not by time.
  world.shiftDate(-60_000);
  await during(ani.chats.send(chatId, 'Are you there?'));
  await world.pass(4000);
  expect(budi.row(chatId)!.messages).toMatchObject([{ text: 'Are you there?' }]);
});

test('a chat that is cleared after a wrong answer of the server hides nothing new', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  // The real method is kept, since the mock still needs the true list to falsify it.
  const { list } = budi.api;
  // Only one answer is wrong. If the clearing trusted its `lastSeq` of 900, "Hello" with its far
  // lower number would count as cleared.
  vi.spyOn(budi.api, 'list').mockImplementationOnce(async (signal) =>
    (await list(signal)).map((chat) => ({ ...chat, lastSeq: 900 })),
  );
  // The first read gets the wrong number and the second the right one, so the device has seen both
  // before the clearing.
  for (let reads = 0; reads < 2; reads++) {
    budi.chats.resume();
    await world.pass(4000);
  }
  await during(budi.chats.clearLocal(chatId));
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(4000);
  expect(await budi.store.list(chatId)).toMatchObject([{ body: 'Hello' }]);
});

test.each(['discarded', 'cleared'])(
  'a text that is being %s is not sent, however slow the storage is',
  async (how) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    world.network.conditions = { ...RELIABLE, lostRequests: 1 };
    void ani.chats.send(chatId, 'Never mind');
    await world.pass(3000);
    // Each write now takes three seconds, so the removal is still being stored when the network
    // returns.
    ani.writeMs = 3000;
    const { removeLocal, clearLocal } = ani.chats;
    const { id } = ani.row(chatId)!.messages[0]!;
    const removal = how === 'discarded' ? removeLocal(chatId, id) : clearLocal(chatId);
    // Restored before the removal is awaited: the queue could send the text in this gap unless it
    // is held back from the start.
    world.network.conditions = RELIABLE;
    await during(removal);
    await world.pass(60_000);
    expect(budi.row(chatId)!.messages).toEqual([]);
  },
);

test.each([1, 2])(
  'a text in a cleared chat is not sent although the app ends after write %i',
  async (writes) => {
    const { world } = people;
    const { ani, budi, chatId } = await people.pair();
    await people.during(ani.chats.setStorage(chatId, 'device'));
    world.network.conditions = { ...RELIABLE, lostRequests: 1 };
    void ani.chats.send(chatId, 'Never mind');
    await world.pass(5000);
    // The app ends after the first or the second write from here on, so the next start may find
    // the clearing half done. Neither point may leave the text ready to send.
    ani.afterWrites(writes, ani.kill);
    // Not awaited, because an app that has ended may not finish the call.
    void ani.chats.clearLocal(chatId).catch(() => {});
    await world.pass(5000);
    world.network.conditions = RELIABLE;
    ani.start();
    await world.pass(60_000);
    expect(budi.row(chatId)!.messages).toEqual([]);
  },
);

test('a chat that is cleared during a pull stays empty', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  const { clear } = budi.store;
  // The clearing waits three seconds and the pull is answered after one and a half. The old
  // message therefore arrives while the chat is being cleared, and must not be stored after it.
  budi.store.clear = async (...args) => {
    await sleep(3000);
    return clear(...args);
  };
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 1500 });
  await during(ani.chats.send(chatId, 'Old news'));
  await world.pass(1000);
  await during(budi.chats.clearLocal(chatId));
  await world.pass(5000);
  expect(await budi.store.list(chatId)).toEqual([]);
});

test.each([false, true])(
  'restored messages stay when their cleared chat moves to the server, which has them: %s',
  async (isOnServer) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    // For this one, the server keeps what Ani's phone has acknowledged.
    if (isOnServer) (await people.phone('Ani', '+628110000001', 'tablet')).kill();
    await during(ani.chats.setStorage(chatId, 'device'));
    for (const text of ['One', 'Two', 'Three']) await during(budi.chats.send(chatId, text));
    await world.pass(4000);
    const backup = await ani.store.list(chatId);
    await during(ani.chats.clearLocal(chatId));
    // Writes the backup straight into the store; the engine learns of it only through the reload
    // that follows.
    await during(ani.store.put(chatId, backup));
    await during(ani.chats.reloadLocal([chatId]));
    await during(ani.chats.setStorage(chatId, 'server'));
    // The first round checks the running app, the second one what it has after a restart.
    for (const isMuted of [true, false]) {
      ani.open(chatId);
      await world.pass(5000);
      // The row is built again, but the history is not read again.
      await during(ani.chats.setMuted(chatId, isMuted));
      await world.pass(5000);
      expect(ani.row(chatId)!.messages.map(({ text }) => text)).toEqual(['One', 'Two', 'Three']);
      ani.kill();
      ani.start();
    }
  },
);

test('a message that was removed on this device stays away when its chat moves to the server', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  for (const text of ['One', 'Two']) await during(budi.chats.send(chatId, text));
  await world.pass(4000);
  await during(ani.chats.setStorage(chatId, 'server'));
  // Removes the newest message, "Two", which would otherwise serve as the chat's preview.
  await during(ani.chats.removeLocal(chatId, ani.row(chatId)!.messages.at(-1)!.id));
  // Any change of the chat makes its row be built again, and the removed message could return with
  // it.
  await during(ani.chats.setMuted(chatId, true));
  await world.pass(5000);
  expect(ani.row(chatId)!.messages.map(({ text }) => text)).not.toContain('Two');
});

test('messages removed before and after a restart stay away when their chat moves to the server', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // For this one, the server keeps what Ani's phone has acknowledged.
  (await people.phone('Ani', '+628110000001', 'tablet')).kill();
  await during(ani.chats.setStorage(chatId, 'device'));
  for (const text of ['One', 'Two']) await during(budi.chats.send(chatId, text));
  // Newest first: after each start the row begins with the newest message left, so removing "Two"
  // has to uncover "One" in the next round.
  for (const text of ['Two', 'One']) {
    // By then, the list that is saved for the next start has no last message of this chat either.
    await world.pass(30_000);
    ani.kill();
    ani.start();
    await world.pass(5000);
    const [last] = ani.row(chatId)!.messages;
    expect(last?.text).toBe(text);
    await during(ani.chats.removeLocal(chatId, last!.id));
  }
  await during(ani.chats.setStorage(chatId, 'server'));
  await world.pass(5000);
  // Both notes must have survived: the second removal adds its id to the list stored before the
  // restart, and does not replace it.
  expect(ani.row(chatId)!.messages).toEqual([]);
});

test('a removed message does not return for good if the store fails after the start', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.send(chatId, 'Hello'));
  await world.pass(5000);
  await during(ani.chats.removeLocal(chatId, ani.row(chatId)!.messages[0]!.id));
  ani.kill();
  // The store fails before the start, so the list of removed ids can't be read at first. A failed
  // read must not be taken for an empty list.
  ani.breakStore(1000);
  ani.start();
  // Only the final state counts. The message may show for a moment, until a later pass has read
  // the list.
  await world.pass(30_000);
  expect(ani.row(chatId)!.messages).toEqual([]);
});

test('unsent messages of a locally deleted group are not sent after rejoining', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await world.pass(2000);
  await during(ani.chats.removeMember(groupId, budi.userId));
  // Budi is no longer a member, so this text can't be delivered and stays with his unsent
  // messages.
  void budi.chats.send(groupId, 'Late');
  await world.pass(5000);
  await during(budi.chats.forgetRemoved(groupId));
  // The group keeps its id, so a text still queued under it would now be accepted by the server.
  await during(ani.chats.addMembers(groupId, [budi.userId]));
  await world.pass(60_000);
  // Notices about members joining and leaving remain in the row, so only texts are counted.
  expect(ani.row(groupId)!.messages.filter(({ kind }) => kind === 'text')).toEqual([]);
});

test('a second restore can follow the first before the server has answered again', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  void budi.chats.send(chatId, 'Lunch?');
  await world.pass(5000);
  const syncedSeq = () => ani.chats.restoreContext().chats[0]!.syncedSeq;
  const before = syncedSeq();
  // Rules out that the comparison below holds merely because both values are zero.
  expect(before).toBeGreaterThan(0);

  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await during(ani.chats.reloadLocal([chatId]));
  // The reload must not reset this number while the server can't be asked, as the second restore
  // relies on it.
  expect(syncedSeq()).toBe(before);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect(ani.row(chatId)!.messages.at(-1)!.text).toBe('Lunch?');
});

test('a restore leaves nothing out while the history is pulled again', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // For this one, the server keeps what Ani's phone has acknowledged.
  (await people.phone('Ani', '+628110000001', 'tablet')).kill();
  await during(ani.chats.setStorage(chatId, 'device'));
  for (const text of ['One', 'Two']) await during(budi.chats.send(chatId, text));
  await world.pass(10_000);
  await during(ani.chats.setStorage(chatId, 'server'));
  // Slow writes prolong the second move to the device, so that the samples below catch the refetch
  // while it is under way.
  ani.writeMs = 1000;
  void ani.chats.setStorage(chatId, 'device');
  const synced = new Set<number | undefined>();
  // Takes 100 samples, one every 100 ms, to catch even a short-lived wrong value.
  for (let ms = 0; ms < 10_000; ms += 100) {
    await world.pass(100);
    const [chat] = ani.chats.restoreContext().chats;
    if (chat!.refetch) synced.add(chat!.syncedSeq);
  }
  // Exactly one value was seen. A drop to 0 or 1 in between would add an entry, and an empty set
  // would mean that no refetch was observed.
  expect([...synced]).toEqual([2]);
});

test.each([true, false])('restored messages of a cleared chat show, online: %s', async (online) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  for (const text of ['One', 'Two']) await during(budi.chats.send(chatId, text));
  ani.open(chatId);
  await world.pass(5000);
  // Closes the chat again, so that the restored messages have to appear when it is next opened.
  ani.open();
  const backup = await during(ani.store.list(chatId));
  await during(ani.chats.clearLocal(chatId));
  await during(ani.store.put(chatId, backup));
  await during(ani.chats.reloadLocal([chatId]));
  await world.pass(5000);
  // The connection is lost only after the reload, so the offline case has to show the messages
  // from the store alone.
  if (!online) world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await world.pass(60_000);
  ani.open(chatId);
  await world.pass(5000);
  expect(ani.row(chatId)!.messages).toHaveLength(backup.length);
});

test('after the history was deleted and restored, the chats show when the app starts offline', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(30_000);
  const backup = await budi.store.list(chatId);
  // Cut before the wipe, so that nothing shown later can come from the server.
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  // Wipes the store directly and not through the chat's own clearing, so what the device saved for
  // its next start is gone too.
  await during(budi.store.wipe());
  await during(budi.store.put(chatId, backup));
  await during(budi.chats.reloadLocal([chatId]));
  budi.kill();
  budi.start();
  await world.pass(5000);
  // Tolerates a missing row, so that a chat that isn't shown at all fails the comparison and
  // doesn't throw.
  expect(budi.row(chatId)?.messages).toMatchObject([{ text: 'Hello' }]);
});
