/*
 * Checks on simulated devices that messages locked by a changed key open once the user accepts
 * that key, and that their attachments are stored in the end. Most tests let twoChats set up
 * encrypted chats, have writeWithNewKeys make Budi's messages unreadable for Ani, and pass the
 * keys it returns to acceptKeys. Faults, delays or large histories are put in between, and
 * simulated time passes so that background retries can run. The results are then read from the
 * shown chats, the device's store, its list of accepted devices and the requests that reached the
 * service. All helpers share the people of the current test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { acceptedDevices } from '#/crypto/peers';
import { MAX_SKIP } from '#/crypto/ratchet';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * A message that did not open counts as 'locked', so comparing whole lists shows both what is
 * missing and what is still closed. System messages would only disturb that comparison.
 */
const texts = (device: Device, chatId: string) =>
  device
    .row(chatId)!
    .messages.filter(({ kind }) => kind !== 'system')
    .map(({ text, locked }) => (locked ? 'locked' : text));

interface Chats {
  ani: Device;
  budi: Device;
  chatIds: string[];
}

/**
 * The copy sealed at the end is not sent anywhere. It is made for its side effect alone: without a
 * trusted key, Budi's later one would not count as changed.
 */
async function encrypt({ ani, budi, chatIds }: Chats): Promise<Chats> {
  const { world, during } = people;
  for (const id of chatIds) await during(ani.chats.enableE2EE(id));
  await world.pass(3000);
  // From now on Ani's device trusts the key that Budi's has.
  await during(ani.e2ee.seal('Hello', [], [{ userId: budi.userId, deviceId: budi.id }]));
  return { ani, budi, chatIds };
}

/** Ani and Budi have a chat and a group, both encrypted. */
async function twoChats(): Promise<Chats> {
  const { ani, budi, chatId } = await people.pair();
  const group = await people.during(ani.chats.createGroup('Trip', [budi.userId]));
  // The order matters to the tests: index 0 is the direct chat, which also gets the files, and
  // index 1 is the group, which gets only texts.
  return encrypt({ ani, budi, chatIds: [chatId, group] });
}

function sendFile(device: Device, chatId: string, caption: string) {
  const file = { name: 'a.txt', type: 'text/plain', body: new Uint8Array(9), size: 9 };
  device.chats.sendFile(chatId, file, caption);
}

/** Budi's app is installed anew, so that Ani can't read what he writes. Returns his new keys. */
async function writeWithNewKeys({ ani, budi, chatIds }: Chats, text: string) {
  const { world, during } = people;
  budi.kill();
  // The store is wiped between kill and start, so that the app finds no old keys when it comes up
  // and has to create new ones.
  await budi.store.wipe();
  budi.start();
  await world.pass(3000);
  for (const id of chatIds) await during(budi.chats.send(id, text));
  // Only the first chat gets a file. After one call its newest message is therefore the file's
  // caption, while in the others it is the text.
  sendFile(budi, chatIds[0]!, `File with ${text}`);
  await world.pass(4000);
  // The keys are read from the directory through Ani's account, as her device would see them, and
  // reduced to the three fields that an acceptance needs.
  const devices = await during(ani.api.userKeys(budi.userId));
  const { userId } = budi;
  return devices.map(({ deviceId, identityDH }) => ({ userId, deviceId, identityDH }));
}

/**
 * An accepted device stays listed until its texts have been tried and its attachments are stored
 * or given up, so false means that no acceptance has work left.
 */
const isAnyLeft = async ({ store }: Device) => (await acceptedDevices(store.kv)).length > 0;

/** For each attachment of the chat, whether the device has stored it. */
async function keptFiles({ store }: Device, chatId: string) {
  // Rows without an attachment drop out and the rest keep their order, so [false, true] means that
  // the older file is missing and the newer one is stored.
  const media = (await store.list(chatId)).flatMap((row) => row.media?.id ?? []);
  return Promise.all(media.map((id) => store.hasMedia(id)));
}

/** Each strikes Ani's device, and is over after half a minute. */
const FAULTS: [name: string, strike: (ani: Device) => void][] = [
  ['the app is killed', (ani) => ani.kill()],
  ['nothing can be written', (ani) => ani.fillStore(30_000)],
  [
    'the connection is lost',
    ({ id }) => void people.world.network.offlineUntil.set(id, elapsedMs() + 30_000),
  ],
];

/**
 * The fault strikes after the first write of the first acceptance, after the second one of the next,
 * and so on until an acceptance is over before. Returns the texts that Budi has written.
 */
async function acceptWithFaults(chats: Chats, strike: (ani: Device) => void): Promise<string[]> {
  const { world, during } = people;
  const { ani } = chats;
  const written: string[] = [];
  // Each round uses new keys and a new text, and the number of texts so far is also the number of
  // the write after which the fault strikes.
  for (let isDuring = true; isDuring; ) {
    written.push(`Text ${written.length + 1}`);
    const keys = await writeWithNewKeys(chats, written.at(-1)!);
    // From now on only the device has the file, still sealed.
    world.service.state.media.clear();
    let isAccepted = false;
    // Suppose acceptKeys resolves after three writes. In rounds 1 to 3 the fault strikes while
    // isAccepted is still false, so the loop goes on. In round 4 it strikes at a later write,
    // isDuring becomes false, and four texts have been written.
    ani.afterWrites(written.length, () => {
      isDuring = !isAccepted;
      strike(ani);
    });
    const accepting = ani.chats.acceptKeys(keys).then(() => {
      isAccepted = true;
    });
    // The fault may make the acceptance reject, which is expected here. isAccepted then stays
    // false, and the messages must open later without another call.
    await during(accepting.catch(() => {}));
    await world.pass(10_000);
    ani.start();
    // The faults last 30 seconds, so at most 20 are left after the first 10. The rest of this time
    // is for the retries, which begin about half a minute after a failure.
    await world.pass(80_000);
    // The last message is the preview in the chat list.
    const previews = chats.chatIds.map((id) => texts(ani, id).at(-1));
    expect(previews).toEqual([`File with ${written.at(-1)}`, written.at(-1)]);
  }
  return written;
}

test.each(FAULTS)(
  'accepted keys open every message, even if %s',
  async (_, strike) => {
    const { world, during } = people;
    const chats = await twoChats();
    const { ani, budi, chatIds } = chats;
    const written = await acceptWithFaults(chats, strike);
    // Until a chat is opened, it shows just its preview. The comparison of all messages needs the
    // whole list.
    for (const id of chatIds) {
      ani.open(id);
      await world.pass(3000);
    }
    // With two rounds the direct chat should hold Text 1, File with Text 1, Text 2, File with Text
    // 2, and the group only the two texts.
    const withFiles = written.flatMap((text) => [text, `File with ${text}`]);
    expect(chatIds.map((id) => texts(ani, id))).toEqual([withFiles, written]);
    expect(await keptFiles(ani, chatIds[0]!)).toEqual(written.map(() => true));
    expect(await isAnyLeft(ani)).toBe(false);
    const announced = ani.incoming.map(({ message }) => message.id);
    // A repeated id would make the set smaller than the list. Going on after a fault must not
    // announce a message a second time.
    expect(new Set(announced).size).toBe(announced.length);

    await during(ani.chats.send(chatIds[0]!, 'Thanks'));
    budi.open(chatIds[0]);
    await world.pass(5000);
    expect(texts(budi, chatIds[0]!).at(-1)).toBe('Thanks');
    // A row of Budi's is marked as unopened when he is told that Ani could not read it. A fault
    // that passes must not lead to such a report.
    const reported = (await budi.store.list(chatIds[0]!)).filter(({ unopened }) => unopened);
    expect(reported).toEqual([]);
  },
  60_000,
);

test('without a connection the next start opens the messages, too', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, chatIds } = chats;
  const keys = await writeWithNewKeys(chats, 'Hello');
  // The app dies with the acceptance begun and the messages still locked, so only what is in the
  // store can lead the next start to them.
  ani.afterWrites(1, () => ani.kill());
  await during(ani.chats.acceptKeys(keys).catch(() => {}));
  // The connection does not come back in this test, so the texts have to open from the sealed
  // copies on the device.
  world.network.offlineUntil.set(ani.id, Number.POSITIVE_INFINITY);
  ani.start();
  await world.pass(60_000);
  // Neither chat has been opened, so each shows only its newest message: the file's caption in the
  // direct chat and the text in the group.
  expect(chatIds.map((id) => texts(ani, id))).toEqual([['File with Hello'], ['Hello']]);
});

test('accepting the next key of a device loses nothing that waits for the one before', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, chatIds } = chats;
  const first = await writeWithNewKeys(chats, 'One');
  ani.afterWrites(1, () => ani.fillStore(20_000));
  // This resolves although nothing can be written any more: once the keys are accepted, acceptKeys
  // leaves a failure to open messages to the next pass.
  await during(ani.chats.acceptKeys(first));
  const second = await writeWithNewKeys(chats, 'Two');
  // Writing with new keys has already used about 7 of the 20 seconds, so this waits only for the
  // remainder.
  await world.pass(ani.storeFullUntil - elapsedMs());
  // Without this the test would prove nothing: the messages under the first key must still be
  // waiting when the second acceptance is about to replace it.
  expect(await isAnyLeft(ani)).toBe(true);
  await during(ani.chats.acceptKeys(second));
  ani.open(chatIds[1]);
  await world.pass(60_000);
  expect(texts(ani, chatIds[1]!)).toEqual(['One', 'Two']);
});

test('a message that can never be opened keeps no other one waiting', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, chatIds } = chats;
  await writeWithNewKeys(chats, 'Its key was never accepted');
  await during(ani.chats.acceptKeys(await writeWithNewKeys(chats, 'Hello')));
  // One message is still locked, yet the device is no longer listed. What fails to open is
  // reported to its sender and does not hold up the end of the acceptance.
  expect(await isAnyLeft(ani)).toBe(false);
  ani.open(chatIds[1]);
  await world.pass(3000);
  expect(texts(ani, chatIds[1]!)).toEqual(['locked', 'Hello']);
});

test('a long history is read in parts, and other direct chats are not read', async () => {
  const { during } = people;
  const chats = await twoChats();
  const { ani, chatIds } = chats;
  const citra = await people.phone('Citra', '+628110000003');
  const other = await during(ani.chats.createDirect(citra.userId));
  await during(ani.chats.enableE2EE(other));
  const keys = await writeWithNewKeys(chats, 'Hello');
  const [first] = await ani.store.list(chatIds[1]!);
  // Copies of the group's first row, with ids and sequence numbers of their own from 100 to 1099,
  // make a history that one read of fewer than 500 rows can't cover.
  const more = Array.from({ length: 1000 }, (_, at) => ({
    ...first!,
    id: `m${at}`,
    seq: 100 + at,
  }));
  await ani.store.put(chatIds[1]!, more);
  // The spy starts after the rows are stored, so it records the reads of the acceptance and not
  // those of the preparation.
  const read = vi.spyOn(ani.store, 'list');
  await during(ani.chats.acceptKeys(keys));
  const pages = await Promise.all(read.mock.results.map(({ value }) => value));
  expect(Math.max(...pages.map((page) => page.length))).toBeLessThan(500);
  // A direct chat with Citra can't hold anything from Budi's device, so reading it would be wasted
  // work.
  expect(read.mock.calls.map(([chatId]) => chatId)).not.toContain(other);
  const stored = await ani.store.list(chatIds[1]!, 10, 100);
  expect(stored.at(-1)).toMatchObject({ body: 'Hello' });
});

/** Budi writes with new keys. His files could not be kept as they arrived, and load slowly now. */
async function writeWithSlowFiles(chats: Chats) {
  const { service, pass } = people.world;
  const file = { method: 'GET', path: '/v1/media/*' };
  // One failure for each of the two files, so that neither is stored when it arrives.
  await service.control('/fault', { ...file, times: 2, status: 503 });
  const keys = await writeWithNewKeys(chats, 'Hello');
  sendFile(chats.budi, chats.chatIds[0]!, 'Photo');
  await pass(5000);
  await service.control('/fault', { ...file, times: 10, delayMs: 20_000 });
  // The result is dropped on purpose. The call empties the record, so that later counts leave out
  // the two failed downloads.
  await people.requests(/./);
  return keys;
}

test('accepted keys open texts at once, and files follow even after a restart', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, chatIds } = chats;
  const citra = await people.phone('Citra', '+628110000003');
  const other = await during(ani.chats.createDirect(citra.userId));
  const others = await encrypt({ ani, budi: citra, chatIds: [other] });
  const hers = await writeWithNewKeys(others, 'Hi');
  const his = await writeWithSlowFiles(chats);
  const start = elapsedMs();
  // Budi's keys are accepted twice, the second time while his files are still loading. One
  // download takes 20 seconds, so staying below one second shows that no acceptance waits for
  // files.
  for (const keys of [his, hers, his]) await during(ani.chats.acceptKeys(keys));
  expect(elapsedMs() - start).toBeLessThan(1000);
  ani.open(other);
  await world.pass(1000);
  expect(texts(ani, other)).toEqual(['Hi', 'File with Hi']);

  await world.pass(25_000);
  // After about 26 seconds one download of 20 seconds is over and the next is running. The files
  // load one at a time, newest first, so the older one is still missing.
  expect(await keptFiles(ani, chatIds[0]!)).toEqual([false, true]);
  ani.kill();
  world.network.offlineUntil.set(ani.id, elapsedMs() + 10_000);
  ani.start();
  await world.pass(10_000);
  // The restarted app was offline until now, so the list of accepted devices must have survived
  // the kill for the second file to be fetched at all.
  expect(await isAnyLeft(ani)).toBe(true);
  await world.pass(60_000);
  expect(await keptFiles(ani, chatIds[0]!)).toEqual([true, true]);
  expect(await isAnyLeft(ani)).toBe(false);
  // The second download was interrupted.
  expect(await people.requests(/GET .*media/)).toHaveLength(3);
});

/** Budi's device uses one sequence of keys for all these messages, one for each chat id. */
async function storeLocked({ ani, budi }: Chats, chatIds: string[]) {
  const to = [{ userId: ani.userId, deviceId: ani.id }];
  const sealed = chatIds.map((_, at) => budi.e2ee.seal(`${at}`, [], to));
  const copies = await people.during(Promise.all(sealed));
  const rows = copies.map(([copy], at) => ({
    id: `m${at}`,
    conversationId: chatIds[at]!,
    seq: 100 + at,
    senderId: budi.userId,
    kind: 'text' as const,
    body: '',
    createdAt: new Date(Date.now() + at).toISOString(),
    enc: true,
    fromDevice: budi.id,
    sealed: copy!.body,
    sealedErr: 'key_changed',
  }));
  // The set makes sure that a chat named many times is written once, with all its rows in the
  // order of their keys.
  for (const id of new Set(chatIds)) {
    const own = rows.filter(({ conversationId }) => conversationId === id);
    await ani.store.put(id, own);
  }
}

test('texts open however many keys belong to other chats, also to a group that was left', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const [chatId, group] = chatIds as [string, string];
  const left = await during(ani.chats.createGroup('Left', [budi.userId]));
  await during(ani.chats.enableE2EE(left));
  const keys = await writeWithNewKeys(chats, 'Hello');
  await during(budi.chats.leave(left));
  await world.pass(3000);
  const many = (count: number, id: string) => Array.from({ length: count }, () => id);
  // Between two messages of the direct chat lie MAX_SKIP - 100 keys of the group, a gap that still
  // fits within the limit for skipped keys.
  const rare = [...many(MAX_SKIP - 100, group), chatId];
  // The run for the left group is longer than the limit. The last message of the direct chat can
  // therefore open only if that group's messages are opened on the way.
  await storeLocked(chats, [
    chatId,
    ...rare,
    ...rare,
    ...rare,
    ...many(MAX_SKIP + 1, left),
    chatId,
  ]);
  const read = vi.spyOn(ani.store, 'list');
  await during(ani.chats.acceptKeys(keys));
  // A set keeps the order of first insertion, so its last entry is the chat whose first read came
  // latest. The group that was left is to be read only after the others.
  expect([...new Set(read.mock.calls.map(([id]) => id))].at(-1)).toBe(left);
  const stored = await Promise.all([chatId, group, left].map((id) => ani.store.list(id)));
  expect(stored.flat().filter((row) => row.sealed)).toEqual([]);
});

test('attachments that are still being pulled are not all downloaded twice', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  await people.requests(/./);
  const file = { method: 'GET', path: '/v1/media/*' };
  await world.service.control('/fault', { ...file, times: 100, delayMs: 5000 });
  const keys = await writeWithNewKeys(chats, 'Hello');
  // With the file from writeWithNewKeys this makes nine, and each download takes 5 seconds. The
  // pull is therefore still busy when the acceptance starts from the newest end, and the two work
  // towards each other.
  for (let at = 0; at < 8; at++) sendFile(budi, chatIds[0]!, `Photo ${at}`);
  await world.pass(8000);
  await during(ani.chats.acceptKeys(keys));
  await world.pass(60_000);
  expect(await keptFiles(ani, chatIds[0]!)).toEqual(Array(9).fill(true));
  // Only the one where both have met.
  expect((await people.requests(/GET .*media/)).length).toBeLessThanOrEqual(10);
});

test('a large group that was left keeps its texts, too', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const chatId = chatIds[0]!;
  const left = await during(ani.chats.createGroup('Left', [budi.userId]));
  await during(ani.chats.enableE2EE(left));
  const keys = await writeWithNewKeys(chats, 'Hello');
  await during(budi.chats.leave(left));
  await world.pass(3000);
  // Used three times, this puts 2700 locked rows into the left group, with one message of the
  // direct chat after every 900 of them.
  const part = [...Array.from({ length: 900 }, () => left), chatId];
  await storeLocked(chats, [...part, ...part, ...part]);
  await during(ani.chats.acceptKeys(keys));
  const stored = await Promise.all([chatId, left].map((id) => ani.store.list(id)));
  expect(stored.flat().filter((row) => row.sealed)).toHaveLength(0);
});

test('a file for which there is no room keeps no other one waiting', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const keys = await writeWithNewKeys(chats, 'Hello');
  // The small file has time to arrive before the fault is set, so the single failure is left for
  // the video.
  await world.pass(5000);
  const failure = { method: 'GET', path: '/v1/media/*', times: 1, status: 503 };
  await world.service.control('/fault', failure);
  const video = { name: 'a.mp4', type: 'video/mp4', body: new Uint8Array(5000), size: 5000 };
  budi.chats.sendFile(chatIds[0]!, video, 'Video');
  await world.pass(20_000);
  // Taken before the spy replaces it, so that the mock can still store small files. The video has
  // 5000 bytes and is refused, while the text file has 9 and gets through.
  const { putMedia } = ani.store;
  vi.spyOn(ani.store, 'putMedia').mockImplementation((chatId, media) =>
    media.bytes.length > 4000 ? Promise.reject(new Error('full')) : putMedia(chatId, media),
  );
  await people.requests(/./);
  await during(ani.chats.acceptKeys(keys));
  // This is a little over 58 minutes. A file without room is tried again after 30 minutes, so
  // there is time for one retry, and a shorter wait would go beyond the allowed number of
  // downloads.
  await world.pass(3_500_000);
  expect(await keptFiles(ani, chatIds[0]!)).toEqual([true, false]);
  expect((await people.requests(/GET .*media/)).length).toBeLessThan(4);
});

test.each(['the sign-in is refused', 'the store fails'])(
  'a file follows its accepted keys, though %s when it is to be kept',
  async (fault) => {
    const { world, during } = people;
    const chats = await twoChats();
    const { ani, chatIds } = chats;
    const file = { method: 'GET', path: '/v1/media/*' };
    await world.service.control('/fault', { ...file, status: 503 });
    const keys = await writeWithNewKeys(chats, 'Hello');
    // In both cases keepFiles remembers the error, goes on with the other files and rejects at the
    // end. The device thus stays listed, and a later try stores the file.
    if (fault === 'the store fails') {
      vi.spyOn(ani.store, 'chatOfMedia').mockRejectedValueOnce(new Error('disk I/O error'));
    } else await world.service.control('/fault', { ...file, status: 401 });
    await during(ani.chats.acceptKeys(keys));
    await world.pass(60_000);
    expect(await keptFiles(ani, chatIds[0]!)).toEqual([true]);
  },
);

test('a file that the server refuses for good is given up, and the others follow', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const file = { method: 'GET', path: '/v1/media/*' };
  // None could be kept as it arrived, and then the newest is asked for first.
  await world.service.control('/fault', { ...file, times: 2, status: 503 });
  const keys = await writeWithNewKeys(chats, 'Hello');
  sendFile(budi, chatIds[0]!, 'Photo');
  await world.pass(5000);
  // A map keeps its insertion order, so the last key belongs to the newest upload, the photo. Only
  // its path is refused from here on.
  const [refused = ''] = [...world.service.state.media.keys()].slice(-1);
  const refusal = { ...file, path: `/v1/media/${refused}`, times: 1000, status: 403 };
  await world.service.control('/fault', refusal);
  await people.requests(/./);
  for (let count = 0; count < 2; count++) await during(ani.chats.acceptKeys(keys));
  await world.pass(2 * 3_600_000);
  expect(await keptFiles(ani, chatIds[0]!)).toEqual([true, false]);
  // The older file needs one download, which leaves two requests for the refused photo in two
  // hours, no more than there were acceptances.
  expect(await people.requests(/GET .*media/)).toHaveLength(3);
  // A final refusal does not make keepFiles reject, so the device is forgotten even though one
  // file is missing.
  expect(await isAnyLeft(ani)).toBe(false);
});

test('a reaction that was withdrawn from a locked message does not come back', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const citra = await people.phone('Citra', '+628110000003');
  const group = await during(ani.chats.createGroup('Trip', [budi.userId, citra.userId]));
  const chats = await encrypt({ ani, budi, chatIds: [chatId, group] });
  await writeWithNewKeys(chats, 'Its key was never accepted');
  // The attachments are tried again and again.
  const failures = { method: 'GET', path: '/v1/media/*', times: 12, status: 503 };
  // While downloads fail, each new try reports the locked messages again before it turns to the
  // files. That repeats the writing of their reasons, which this test is about.
  await world.service.control('/fault', failures);
  const keys = await writeWithNewKeys(chats, 'Hello');
  // Both of Budi's texts are locked at this point. The first one found is the older, whose key is
  // not accepted, so it stays locked throughout.
  const { id, seq } = (await ani.store.list(group)).find((row) => row.sealed)!;
  const reactions = async () =>
    (await ani.store.list(group)).find((row) => row.id === id)!.reactions;
  citra.open(group);
  await world.pass(3000);
  citra.chats.react(group, id, '👍', seq, false);
  await world.pass(3000);
  expect(await reactions()).toEqual({ '👍': [citra.userId] });
  await during(ani.chats.acceptKeys(keys));
  await world.pass(2000);
  citra.chats.react(group, id, '👍', seq, true);
  // The first retry comes after about half a minute, so reasons are written again after the
  // withdrawal. The rows found at the start must not bring their old reactions back with them.
  await world.pass(120_000);
  expect(await reactions()).toBeUndefined();
});

test('a full device does not download all attachments again and again', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const keys = await writeWithNewKeys(chats, 'Hello');
  await world.pass(5000);
  const { putMedia } = ani.store;
  const full = vi.spyOn(ani.store, 'putMedia').mockRejectedValue(new Error('full'));
  for (let at = 0; at < 10; at++) sendFile(budi, chatIds[0]!, `Photo ${at}`);
  await world.pass(20_000);
  await people.requests(/./);
  await during(ani.chats.acceptKeys(keys));
  // Four hours hold about eight tries, 30 minutes apart. The photos have the same size, so the
  // first one without room ends the downloads of its try. That makes about nine in all, where
  // fetching every photo would take ten for each try.
  await world.pass(4 * 3_600_000);
  // The one whose sealed copy is here needs no download.
  expect((await people.requests(/GET .*media/)).length).toBeLessThan(15);
  full.mockImplementation(putMedia);
  // An hour is sure to include the next try, which is at most 30 minutes away. Now the ten photos
  // and the file from writeWithNewKeys are all expected.
  await world.pass(3_600_000);
  expect(await keptFiles(ani, chatIds[0]!)).toEqual(Array(11).fill(true));
});

test('texts that arrive while many others are being opened do not stay locked', async () => {
  const { world, during } = people;
  const chats = await twoChats();
  const { ani, budi, chatIds } = chats;
  const large = await during(ani.chats.createGroup('Large', [budi.userId]));
  await during(ani.chats.enableE2EE(large));
  const keys = await writeWithNewKeys(chats, 'Hello');
  // One and a half times the skip limit in a single group keeps the acceptance busy for long
  // enough that new messages arrive in the middle of it.
  await storeLocked(chats, Array(MAX_SKIP * 1.5).fill(large));
  const cleared = await during(ani.chats.createGroup('Cleared', [budi.userId]));
  await during(ani.chats.enableE2EE(cleared));
  await during(ani.chats.clearLocal(cleared));
  // This is the same array that chats holds. The cleared group becomes its third entry and takes
  // part in the sending below.
  chatIds.push(cleared);
  ani.open(chatIds[0]);
  // Slow writes stretch the acceptance further. It is not awaited until all the new messages have
  // been sent.
  ani.writeMs = 500;
  const accepting = ani.chats.acceptKeys(keys);
  // The twelve messages take turns, four for each chat: the direct one, which is open on screen,
  // the group, which is closed, and the one whose history was cleared on this device.
  for (let at = 0; at < 12; at++) {
    await during(budi.chats.send(chatIds[at % 3]!, `New ${at}`));
    await world.pass(200);
  }
  await during(accepting);
  await world.pass(30_000);
  const rows = await Promise.all([large, ...chatIds].map((id) => ani.store.list(id)));
  // A row keeps its sealed copy for as long as it is locked, so an empty result means that both
  // the old and the new texts have opened.
  expect(rows.flat().filter(({ sealed }) => sealed)).toEqual([]);
  // Nor was Budi told that they did not open.
  const theirs = await Promise.all(chatIds.map((id) => budi.store.list(id)));
  expect(theirs.flat().filter(({ unopened }) => unopened)).toEqual([]);
});
