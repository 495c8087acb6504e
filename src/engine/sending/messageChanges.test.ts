/*
 * Lets two simulated people edit and delete messages while the service delays, refuses or loses
 * requests, and compares what their devices show. Most tests begin with sentMessage, set a fault,
 * make the change and then move the time on with world.pass. A fault has to be set before the
 * change it is meant for, because the request starts at once. Tests that look after each small
 * step are there to catch an old text that shows only for a moment.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { withPreview } from '#/model/bodies/linkPreview';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * Without the system messages, index 0 is the first message that someone wrote.
 */
const messages = (device: Device, chatId: string) =>
  device.row(chatId)!.messages.filter(({ kind }) => kind !== 'system');

/**
 * With isDeviceKept, ani's storage is set to "device" before the message is sent. A test that
 * needs this for budi too sets it itself. The returned message is ani's row after 4 seconds.
 */
async function sentMessage(isDeviceKept = false) {
  const { world, during } = people;
  const pair = await people.pair();
  const { ani, budi, chatId } = pair;
  if (isDeviceKept) await during(ani.chats.setStorage(chatId, 'device'));
  await during(ani.chats.send(chatId, 'Hello'));
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(4000);
  return { ...pair, message: messages(ani, chatId)[0]! };
}

/** A write that the end of a test interrupts would keep the chat locked for the tests after it. */
async function finishWriting(device: Device) {
  device.writeMs = 0;
  await people.world.pass(5000);
}

test('an edit shows at once, and a refused one is replaced by the text on the server', async () => {
  const { world } = people;
  const { ani, budi, chatId, message } = await sentMessage();
  const link = { href: 'https://a.id/', title: 'A page' };
  const edited = { text: 'Hello https://a.id/', linkPreview: link, edited: true };
  ani.chats.edit(chatId, message.id, withPreview(edited.text, link));
  expect(messages(ani, chatId)).toMatchObject([edited]);
  await world.pass(4000);
  expect(messages(budi, chatId)).toMatchObject([edited]);
  await world.service.control('/fault', { method: 'PATCH', path: '*', status: 403 });
  ani.chats.edit(chatId, message.id, 'Refused');
  await world.pass(4000);
  // The text is that of the first edit and not "Hello", so it comes from the server and not from
  // the row the test began with. The refusal gives exactly one notice.
  expect([messages(ani, chatId)[0]!.text, ani.notices.length]).toEqual(['Hello https://a.id/', 1]);
});

test('the last of two quick edits wins, however slow the first one was', async () => {
  const { world } = people;
  const { ani, budi, chatId, message } = await sentMessage();
  await world.service.control('/fault', { method: 'PATCH', path: '*', delayMs: 3000 });
  ani.chats.edit(chatId, message.id, 'Hello there');
  await world.pass(1000);
  // The first edit is still on its way for about 2 seconds. Sent at once, this one would arrive
  // before it and then be overwritten, so it waits for the first to be answered.
  ani.chats.edit(chatId, message.id, 'Hello again');
  await world.pass(10_000);
  expect([ani, budi].map((one) => messages(one, chatId)[0]!.text)).toEqual([
    'Hello again',
    'Hello again',
  ]);
});

test.each([
  ['edited', 1000],
  ['edited', 300],
  ['deleted', 1000],
])(
  'the old text of a message that was %s does not come back before this device has the new one',
  async (how, maxDelayMs) => {
    const { world, during } = people;
    const { ani, budi, chatId, message } = await sentMessage(true);
    // Both methods are delayed, as the same test serves edits and deletions.
    for (const method of ['PATCH', 'DELETE']) {
      await world.service.control('/fault', { method, path: '*', delayMs: 3000 });
    }
    const otherId = await during(ani.chats.createGroup('Trip', [budi.userId]));
    world.network.conditions = { ...RELIABLE, maxDelayMs };
    // Slow writes leave time in which the store still has the old text while the row shows the new
    // one.
    ani.writeMs = 300;
    if (how === 'edited') ani.chats.edit(chatId, message.id, 'Bye');
    else ani.chats.remove(chatId, [message.id], undefined, () => message.seq);
    // Collects each text seen during 100 steps. A single entry at the end means that the old text
    // was not seen in between.
    const shown = new Set<string>();
    for (let turn = 0; turn < 100; turn++) {
      if (turn % 20 === 0) await during(budi.chats.send(chatId, 'Are you there?'));
      // Messages from budi and switches between chats make the device load this chat again and
      // again: ani opens the other chat at turns 0, 20, 40 and this one at 10, 30, 50.
      if (turn % 10 === 0) ani.open(turn % 20 ? chatId : otherId);
      await world.pass(100);
      shown.add(messages(ani, chatId)[0]!.text);
    }
    await finishWriting(ani);
    expect([...shown]).toEqual([how === 'edited' ? 'Bye' : '']);
  },
);

test('a failed edit is taken back without waiting for a pass, and the caller is told', async () => {
  const { world } = people;
  const { ani, chatId, message } = await sentMessage();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  const failed: string[] = [];
  for (const text of ['First try', 'Second try']) {
    ani.chats.edit(chatId, message.id, text, () => failed.push(text));
  }
  await world.pass(500);
  expect(messages(ani, chatId)[0]).toMatchObject({ text: 'Hello', edited: undefined });
  expect(failed).toEqual(['Second try']);
});

test('a failed edit does not bring back the text of a message that was deleted since', async () => {
  const { world } = people;
  const { ani, chatId, message } = await sentMessage();
  const refusal = { method: 'PATCH', path: '*', delayMs: 1000, status: 403 };
  await world.service.control('/fault', refusal);
  ani.chats.edit(chatId, message.id, 'Hello there');
  // Deleted while the edit is under way, so its refusal, a second later, meets a row that is
  // already a placeholder.
  ani.chats.remove(chatId, [message.id]);
  // 40 steps of 50 ms cover 2 seconds, and thus the moment of the refusal.
  for (let turn = 0; turn < 40; turn++) {
    await world.pass(50);
    expect(messages(ani, chatId)).toMatchObject([{ text: '', deleted: true }]);
  }
  expect(ani.notices).toHaveLength(1);
});

test.each([
  ['sender', 'ani'],
  ['recipient', 'budi'],
] as const)('the placeholder survives a failed write on the device of the %s', async (_, who) => {
  const { world, during } = people;
  const { message, chatId, ...devices } = await sentMessage(true);
  const device = devices[who];
  // The recipient's device must keep the chat itself too, or the second case would not test its
  // store.
  await during(devices.budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  const put = vi.spyOn(device.store, 'put').mockRejectedValue(new Error('disk I/O error'));
  devices.ani.chats.remove(chatId, [message.id], undefined, () => message.seq);
  await world.pass(2000);
  // Makes sure that a write was tried and failed. Otherwise the test could pass without its fault.
  expect(put).toHaveBeenCalled();
  device.kill();
  // Restored before the start, so that the device can write again when it comes back.
  put.mockRestore();
  device.start();
  await world.pass(5000);
  expect(messages(device, chatId)).toMatchObject([{ id: message.id, deleted: true }]);
});

test('a placeholder stays while chats are switched, however slow the storage is', async () => {
  const { world, during } = people;
  const { ani, budi, chatId, message } = await sentMessage(true);
  await during(budi.chats.send(chatId, 'Bye'));
  const otherId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  ani.writeMs = 500;
  ani.chats.remove(chatId, [message.id], undefined, () => message.seq);
  for (let turn = 0; turn < 40; turn++) {
    // The chat changes every 200 ms while a write takes 500 ms, so switches fall into unfinished
    // writes.
    ani.open(turn % 2 ? chatId : otherId);
    await world.pass(200);
    expect(messages(ani, chatId)).toMatchObject([{ deleted: true }, { text: 'Bye' }]);
  }
  await finishWriting(ani);
});

test('a deletion leaves a placeholder on both devices and in the store', async () => {
  const { world } = people;
  const { ani, budi, chatId, message } = await sentMessage(true);
  ani.chats.remove(chatId, [message.id], undefined, () => message.seq);
  expect(messages(ani, chatId)).toMatchObject([{ text: '', deleted: true }]);
  await world.pass(5000);
  expect(messages(budi, chatId)).toMatchObject([{ text: '', deleted: true }]);
  // The stored message keeps its seq and so its place in the chat. Its text is called body there,
  // while rows call it text.
  const [stored] = (await ani.store.list(chatId)).filter(({ id }) => id === message.id);
  expect(stored).toMatchObject({ seq: message.seq, body: '', deleted: true });
});

test('a change is shown though the answer to its acknowledgement got lost', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await sentMessage(true);
  await during(budi.chats.send(chatId, 'Hi'));
  await world.pass(4000);
  const path = `/v1/conversations/${chatId}`;
  // The first pass reads the chat without the change, the second one can't acknowledge it.
  await world.service.control('/fault', { path: `${path}/changes`, lose: true });
  await world.service.control('/fault', { path: `${path}/ack`, lose: true });
  budi.chats.edit(chatId, messages(budi, chatId)[1]!.id, 'Hi there');
  await world.pass(60_000);
  // The empty object matches any first message, so only the number of messages and the second one
  // count.
  expect(messages(ani, chatId)).toMatchObject([{}, { text: 'Hi there', edited: true }]);
});

test('a refused deletion is reported to the caller, and the message reappears', async () => {
  const { world } = people;
  const { ani, chatId, message } = await sentMessage();
  // Two refusals, one for each removal below. The first passes a handler and gets the error
  // without a notice; the second has none, so the user gets the notice for this code.
  const refusal = { method: 'DELETE', path: '*', times: 2, status: 409, code: 'device_storage' };
  await world.service.control('/fault', refusal);
  const errors: unknown[] = [];
  ani.chats.remove(chatId, [message.id], (error) => errors.push(error));
  await world.pass(4000);
  expect([errors.length, ani.notices.length, messages(ani, chatId)[0]!.text]).toEqual([
    1,
    0,
    'Hello',
  ]);
  ani.chats.remove(chatId, [message.id]);
  await world.pass(4000);
  expect([ani.notices.length, messages(ani, chatId)[0]!.text]).toEqual([1, 'Hello']);
});

test('an encrypted text whose answer got lost is still readable after its deletion has failed', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await during(ani.chats.send(chatId, 'First'));
  await world.pass(4000);
  await world.service.control('/fault', { method: 'POST', path: '*/messages', lose: true });
  await world.service.control('/fault', { method: 'DELETE', path: '*', status: 503 });
  void ani.chats.send(chatId, 'Second');
  await world.pass(600);
  const { id, seq } = messages(ani, chatId).at(-1)!;
  // A seq shows that the server has the message, although the answer to its post was lost.
  expect(seq).toBeDefined();
  // This also drops the copy that waits to be resent, so the text has to be readable without it
  // once the deletion fails.
  ani.chats.remove(chatId, [id], undefined, () => seq);
  await world.pass(10_000);
  expect(messages(ani, chatId).at(-1)).toMatchObject({ text: 'Second', status: 'sent' });
});

test('a deletion that cannot reach the server is taken back without waiting for a pass', async () => {
  const { world } = people;
  const { ani, chatId, message } = await sentMessage();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  const onError = vi.fn();
  // With a handler, the error goes to the caller and no notice is shown.
  ani.chats.remove(chatId, [message.id], onError);
  await world.pass(500);
  expect(onError).toHaveBeenCalledOnce();
  expect(messages(ani, chatId)).toEqual([message]);
});
