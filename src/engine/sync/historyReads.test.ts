/*
 * Checks that a chat the user opens gets its stored texts soon and keeps them right, whatever
 * happens to the reads behind it. slowLine prepares two chats with unread history and then delays
 * the answers to one device. The tests open and leave chats at set times, some with a fault on a
 * single path, and compare the texts of a row with what was sent. The waits are tuned to the
 * answer time, so changing one means working out the other again.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Device } from '#test/simulation/device';
import { delay } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const TEXTS = ['One', 'Two', 'Three'];

/** Budi's app starts with two chats that Ani has written in, on a line with slow answers. */
async function slowLine(answerMs: number) {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const otherId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  budi.kill();
  // Sent while the app is closed, so the texts have to come from the server later.
  for (const id of [chatId, otherId]) {
    for (const text of TEXTS) await during(ani.chats.send(id, text));
  }
  budi.start();
  await world.pass(10_000);
  const { exchange } = world.network;
  // Replaced only after the start has settled. The request is carried out first and its answer
  // held back, so the answer can be out of date when it arrives.
  world.network.exchange = async (one) => {
    const answer = await exchange(one);
    if (one.device === budi.id) await delay(answerMs, one.signal);
    return answer;
  };
  return { ani, budi, chatId, otherId };
}

/**
 * Rows of another kind, such as notices, are left out, so that the tests can compare plain texts.
 */
const texts = (device: Device, chatId: string) =>
  device.row(chatId)!.messages.flatMap(({ kind, text }) => (kind === 'text' ? text : []));

// No visit of 4 seconds lasts until the answer after 5. The first chat's answer comes during the
// second visit and must be kept, so the third visit, at 8 seconds, finds the texts.
test('who looks into two slow chats by turns finds their messages, also where more keep coming', async () => {
  const { world, requests } = people;
  const { ani, budi, chatId, otherId } = await slowLine(5000);
  await requests(/./);
  const visits: boolean[] = [];
  for (let visit = 0; visit < 6; visit++) {
    const id = visit % 2 ? otherId : chatId;
    budi.open(id);
    void ani.chats.send(otherId, 'More');
    await world.pass(4000);
    visits.push(texts(budi, id).includes('One'));
  }
  expect(visits).toEqual([false, false, true, true, true, true]);
  // Six visits cost six reads, although the second chat gets a new message each time.
  expect(await requests(/GET .*messages/)).toHaveLength(6);
});

test('an opened chat shows after one answer, even if the whole list is due', async () => {
  const { world } = people;
  const { budi, chatId } = await slowLine(3000);
  budi.chats.pause();
  await world.pass(70_000);
  budi.chats.resume();
  await world.pass(1000);
  budi.open(chatId);
  // Enough for one answer of 3 seconds but not for two in a row. The list read that began with the
  // resume ends 2 seconds after the opening; a history read that waited for it would need until
  // second 5.
  await world.pass(3500);
  expect(texts(budi, chatId)).toEqual(TEXTS);
});

test('a chat that is opened again shows its news, even if the event stream has lost it', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await slowLine(50);
  budi.open(chatId);
  await world.pass(2000);
  budi.open(undefined);
  // The app hears nothing of the next message, so only opening the chat again can bring it.
  await world.service.control('/stream', { do: 'mute' });
  await during(ani.chats.send(chatId, 'Four'));
  await world.pass(1000);
  budi.open(chatId);
  await world.pass(1000);
  expect(texts(budi, chatId)).toEqual([...TEXTS, 'Four']);
});

test('a returning user is not kept waiting by an answer that was lost', async () => {
  const { world } = people;
  const { budi, chatId, otherId } = await slowLine(2000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 3_600_000 });
  for (const id of [chatId, otherId, chatId]) {
    budi.open(id);
    await world.pass(1000);
  }
  // The check comes 9 seconds after the first opening, long before the lost request would run into
  // its limit of 20 seconds. The second opening must therefore ask again.
  await world.pass(6000);
  expect(texts(budi, chatId)).toEqual(TEXTS);
});

test('what a blocked member has written keeps no later message out of the open chat', async () => {
  const { world, during } = people;
  const { ani, budi, chatId, otherId } = await slowLine(50);
  const citra = await people.phone('Citra', '+628110000003');
  await during(ani.chats.addMembers(otherId, [citra.userId]));
  await during(budi.chats.setBlocked(otherId, citra.userId, true));
  // The same words as Ani's texts, so a blocked message that slips through would show up as a
  // double in the final list.
  for (const text of TEXTS) await during(citra.chats.send(otherId, text));
  budi.open(otherId);
  await world.pass(2000);
  budi.open(chatId);
  await world.pass(2000);
  // The next page arrives before the chat's record.
  const path = `/v1/conversations/${otherId}`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 2000, times: 9 });
  void ani.chats.send(otherId, 'Four');
  await world.pass(500);
  budi.open(otherId);
  await world.pass(5000);
  for (const text of ['Five', 'Six']) void ani.chats.send(otherId, text);
  await world.pass(5000);
  expect(texts(budi, otherId)).toEqual([...TEXTS, 'Four', 'Five', 'Six']);
});

test('other chats that still load do not cost the open one its read', async () => {
  const { world, during, requests } = people;
  const { ani, budi, chatId, otherId } = await slowLine(50);
  const thirdId = await during(ani.chats.createGroup('Third', [budi.userId]));
  await world.pass(2000);
  const path = '/v1/conversations/*/messages';
  // The path covers every chat, so the first three message reads take 12 seconds, whichever chats
  // they are for.
  await world.service.control('/fault', { method: 'GET', path, delayMs: 12_000, times: 3 });
  await requests(/./);
  for (const id of [chatId, otherId, thirdId, chatId]) {
    budi.open(id);
    await world.pass(1000);
  }
  // The check is 14 seconds after the first opening, so even that slow read has been answered by
  // then.
  await world.pass(10_000);
  expect(texts(budi, chatId)).toEqual(TEXTS);
  // A pass that has failed reads the whole list again.
  expect(await requests(/GET .*conversations$/)).toEqual([]);
});

test('what the others have read meanwhile stays so when a late page arrives', async () => {
  const { world, during } = people;
  const { ani, budi, chatId, otherId } = await slowLine(50);
  budi.open(chatId);
  await during(budi.chats.send(chatId, 'Mine'));
  budi.open(otherId);
  await world.pass(1000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 5000 });
  budi.open(chatId);
  await world.pass(500);
  budi.open(otherId);
  // Ani reads the message while the page that Budi asked for is still on its way. The page must
  // not set the status back.
  ani.open(chatId);
  await world.pass(10_000);
  expect(budi.row(chatId)!.messages.at(-1)).toMatchObject({ text: 'Mine', status: 'read' });
});

test.each(['cleared', 'removed'])('what is %s while the chat loads stays away', async (how) => {
  const { world } = people;
  const { ani, budi, chatId, otherId } = await slowLine(500);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 5000 });
  budi.open(chatId);
  await world.pass(1000);
  budi.open(otherId);
  const last = budi.row(chatId)!.messages.at(-1)!;
  if (how === 'cleared') void budi.chats.clearLocal(chatId);
  else void budi.chats.removeLocal(chatId, last.id);
  await world.pass(500);
  // The pass that reads this no longer holds back what the user has erased.
  void ani.chats.send(chatId, 'Four');
  // Collects every text seen in 10 seconds, so one that returns only for a moment is caught too.
  const shown = new Set<string>();
  for (let turn = 0; turn < 100; turn++) {
    await world.pass(100);
    for (const text of texts(budi, chatId)) shown.add(text);
  }
  // The removed message is the last one, Three. The expected texts are in alphabetical order
  // because the collected ones are sorted.
  expect([...shown].sort()).toEqual(how === 'cleared' ? ['Four'] : ['Four', 'One', 'Two']);
});
