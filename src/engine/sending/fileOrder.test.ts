/*
 * Sends voice messages and photos from one simulated phone to another and compares the order in
 * which they show with the order in which they were sent. The line is made slow, dead or faulty
 * for this, and world.pass moves the simulated time on. A file's size decides how long its upload
 * takes, so a later file can be uploaded long before an earlier one, and only the wait before its
 * post keeps the order.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { delay, RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

/**
 * The same rate as in fileOrder.ts, so a file that takes n seconds here is waited for n + 30
 * seconds there.
 */
const BYTES_PER_MS = 10;
const UPLOAD = /\/media\?name=(.*)/;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** A line that takes 1 second for every 10 kB, on which the uploads with this name never end. */
function slowLine(stuck?: string) {
  const { network } = people.world;
  const { fetch } = network;
  network.fetch = async (address, init) => {
    // Only uploads have a name in their address. Other requests count as 0 bytes and go on without
    // a delay of their own.
    const name = UPLOAD.exec(address)?.[1];
    const bytes = name ? (init!.body as Uint8Array).length : 0;
    // An hour is longer than any test here runs. Each upload has its own delay, so files that
    // upload side by side don't slow each other down.
    await delay(name && name === stuck ? 3_600_000 : bytes / BYTES_PER_MS, init?.signal);
    return fetch(address, init);
  };
}

const goOffline = (isOffline = true) => {
  people.world.network.conditions = { ...RELIABLE, lostRequests: isOffline ? 1 : 0 };
};

/**
 * The seconds are the upload time on a slow line, not the length of the recording: 60 gives
 * 600,000 bytes, which take 60,000 ms.
 */
function send(device: Device, chatId: string, name: string, seconds: number) {
  const body = new Uint8Array(seconds * 1000 * BYTES_PER_MS);
  const type = name.endsWith('m4a') ? 'audio/mp4' : 'image/webp';
  device.chats.sendFile(chatId, { body, name, type, size: body.length });
}

const names = (device: Device, chatId: string, ending: string) =>
  device.row(chatId)!.messages.flatMap(({ fileName }) => {
    return fileName?.endsWith(ending) ? fileName : [];
  });

test('voice messages and single photos arrive in their order, however long each takes', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  goOffline();
  const voices = ['voice-90.m4a', 'voice-30.m4a', 'voice-5.m4a'];
  for (const [at, name] of voices.entries()) {
    // Voice messages take 60, 35 and 10 seconds, photos 40, 25 and 10, so within each kind the
    // last one is uploaded first.
    send(ani, chatId, name, 60 - 25 * at);
    send(ani, chatId, `${at}.webp`, 40 - 15 * at);
  }
  await world.pass(40_000);
  slowLine();
  goOffline(false);
  budi.open(chatId);
  await world.pass(200_000);
  for (const device of [ani, budi]) {
    expect(names(device, chatId, 'm4a')).toEqual(voices);
    expect(names(device, chatId, 'webp')).toEqual(['0.webp', '1.webp', '2.webp']);
  }
});

test('one that is stuck holds up the others only for a while, and they keep their order', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  slowLine('voice-90.m4a');
  const start = elapsedMs();
  send(ani, chatId, 'voice-90.m4a', 60);
  send(ani, chatId, 'voice-30.m4a', 20);
  send(ani, chatId, 'voice-5.m4a', 5);
  budi.open(chatId);
  // The first one is waited for 30,000 + 600,000 / 10 = 90,000 ms and then marked as late, which
  // lets the other two pass. Steps of a second keep the measured time close to the real one.
  while (names(budi, chatId, 'm4a').length < 2) await world.pass(1000);
  expect(names(budi, chatId, 'm4a')).toEqual(['voice-30.m4a', 'voice-5.m4a']);
  expect(elapsedMs() - start).toBeLessThan(130_000);
});

test('a voice message does not use up its resends while the one before it is in trouble', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  const refused = { method: 'POST', path: '*/messages', status: 503 };
  // Four deliveries with four attempts each.
  await world.service.control('/fault', { ...refused, times: 16 });
  send(ani, chatId, 'voice-30.m4a', 1);
  send(ani, chatId, 'voice-5.m4a', 1);
  await world.pass(300_000);
  // A chat's row can also hold system messages, which have no file name.
  const shown = ani.row(chatId)!.messages.filter(({ fileName }) => fileName);
  expect(shown.map(({ fileName, status }) => [fileName, status])).toEqual([
    ['voice-30.m4a', 'failed'],
    ['voice-5.m4a', 'sent'],
  ]);
});

test('a retry of the last one sends those before it first', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  send(ani, chatId, 'voice-30.m4a', 1);
  send(ani, chatId, 'voice-5.m4a', 1);
  await world.pass(20_000);
  goOffline(false);
  // Only the last message is retried, once the line is back, yet both must be sent within a
  // second.
  ani.chats.retry(chatId, ani.row(chatId)!.messages.at(-1)!);
  await world.pass(1000);
  expect(ani.row(chatId)!.messages.slice(-2)).toMatchObject([
    { fileName: 'voice-30.m4a', status: 'sent' },
    { fileName: 'voice-5.m4a', status: 'sent' },
  ]);
});

test('voice messages keep their order although the phone sleeps while they are sent', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  slowLine();
  send(ani, chatId, 'voice-90.m4a', 40);
  send(ani, chatId, 'voice-5.m4a', 5);
  budi.open(chatId);
  // One second before the first upload would end. The second file was uploaded long ago and waits
  // for its turn.
  await world.pass(39_000);
  // No timer fires meanwhile, and the upload begins anew.
  world.shiftDate(600_000);
  // The new upload needs 40 seconds again. As its timer comes more than 5 seconds late, untilTurn
  // starts its patience of 70 seconds anew, instead of taking the first file for late.
  world.network.offlineUntil.set(ani.id, elapsedMs() + 2000);
  await world.pass(100_000);
  expect(names(budi, chatId, 'm4a')).toEqual(['voice-90.m4a', 'voice-5.m4a']);
});

test.each(['plain', 'encrypted'])(
  'in a %s chat, files do not wait for the answer to a post that has arrived',
  async (kind) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    if (kind === 'encrypted') await during(ani.chats.enableE2EE(chatId));
    await world.pass(3000);
    const { network, service } = world;
    const onServer = () => service.state.chats.get(chatId)!.messages.filter((one) => one.mediaId);
    network.exchange = async ({ send: carryOut, signal }) => {
      const before = onServer().length;
      const answer = await carryOut();
      // Holds back the answer of the exchange during which the first file reaches the server. The
      // message itself is there already.
      if (before === 0 && onServer().length === 1) await delay(3_600_000, signal);
      return answer;
    };
    const voices = ['voice-90.m4a', 'voice-30.m4a', 'voice-5.m4a'];
    for (const name of voices) send(ani, chatId, name, 1);
    // Far less than the 31 seconds that a file of this size is waited for, so the others can't
    // have gone merely because patience ran out.
    await world.pass(3000);
    expect(onServer()).toHaveLength(3);
    budi.open(chatId);
    await world.pass(60_000);
    for (const device of [ani, budi]) expect(names(device, chatId, 'm4a')).toEqual(voices);
  },
);
