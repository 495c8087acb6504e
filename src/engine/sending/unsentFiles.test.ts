/*
 * Checks what becomes of files that are sent but not yet accepted, using simulated devices, a
 * simulated server and a simulated clock. A test typically sends files, then cuts the connection,
 * fills the storage, ends the app or lets another app withhold its file, and lets time pass. The
 * outcome is compared in up to three places: the rows on the device, the messages on the server,
 * and the device's store with its copies under "unsent" and its list under "outbox". Once a file
 * is sent or dropped, both parts of the store must be empty again.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { E2EE_MAX_FILE } from '#/crypto/sealedFile';
import { createLiveChats } from '#/engine/createLiveChats';
import type { OutgoingFile, PreparedFile } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';
import { cacheFiles } from '#/platform/cacheFiles';
import { localAddresses } from '#/platform/localAddresses';
import { deferred } from '#test/deferred';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { delay, RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';
import { keptId } from './keptFiles';

/**
 * Matches the start of an upload by method and path; downloads of media use GET and don't count.
 */
const UPLOADS = /POST .*\/media/;
/**
 * 3,145,728 bytes, more than the 2,400,000 of the long voice message below, which must not have to
 * wait for a file of this size.
 */
const LARGE = 3 * 1024 * 1024;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * The content contains the name, so a test can tell which file it has read. `more` is spread last:
 * a test that replaces the body must also give the size if it matters, because `size` is computed
 * from the default body.
 */
const file = (name: string, more: Partial<OutgoingFile> = {}): OutgoingFile => {
  const body = new TextEncoder().encode(`content of ${name}`);
  const type = name.endsWith('m4a') ? 'audio/mp4' : 'image/webp';
  return { body, name, type, size: body.length, ...more };
};
/**
 * The number in the name is the length in seconds: 75 is shown as 1:15.
 */
const VOICE = file('voice-75.m4a');
const PHOTO = file('photo.webp');

const goOffline = (isOffline = true) => {
  people.world.network.conditions = { ...RELIABLE, lostRequests: isOffline ? 1 : 0 };
};

/**
 * `kill` without `pause` gives the app no chance to store anything on leaving, so what is there
 * afterwards was written before.
 */
async function restart(device: Device) {
  device.kill();
  device.start();
  await people.world.pass(500);
}

/**
 * System messages are left out, because settings such as encryption can add some and would shift
 * the positions that the tests rely on.
 */
const shown = (device: Device, chatId: string) =>
  device.row(chatId)!.messages.filter(({ kind }) => kind !== 'system');
const labels = (device: Device, chatId: string) =>
  shown(device, chatId).map(({ fileName, text }) => fileName ?? text);
const onServer = (chatId: string) =>
  people.world.service.state.chats.get(chatId)!.messages.filter(({ kind }) => kind !== 'system');
/**
 * Counts the copies of files that wait to be sent, not the media of the chats.
 */
const kept = async ({ store }: Device) => (await store.mediaOf('unsent')).length;
const read = async (device: Device, mediaId?: string) =>
  new TextDecoder().decode(await people.during(device.api.mediaBytes(mediaId!)));

test.each(['plain', 'encrypted'])(
  'what was recorded and taken offline in a %s chat goes out after a restart, once and in its place',
  async (kind) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    if (kind === 'encrypted') await during(ani.chats.enableE2EE(chatId));
    await during(budi.chats.send(chatId, 'How was it?'));
    await world.pass(4000);
    const replyTo = shown(ani, chatId).at(-1)!.id;
    goOffline();
    void ani.chats.send(chatId, 'Listen:');
    // From here on the rows have fixed places: 0 is Budi's question, 1 "Listen:", 2 the recording,
    // 3 to 5 the album and 6 "The end".
    ani.chats.sendFile(chatId, VOICE, '', { replyTo });
    for (const name of ['1.webp', '2.webp', '3.webp']) {
      ani.chats.sendFile(chatId, file(name, { batch: 'album' }), `Picture ${name}`);
    }
    void ani.chats.send(chatId, 'The end');
    await world.pass(30_000);
    const before = shown(ani, chatId);
    await restart(ani);
    const after = shown(ani, chatId);
    // The rows are built again from the store after the restart. They must keep their ids as well
    // as their order, since a new id would make the server take a repeat for another message.
    expect(after.map(({ id }) => id)).toEqual(before.map(({ id }) => id));
    expect(after[2]).toMatchObject({ kind: 'audio', duration: '1:15', replyTo, status: 'failed' });
    // The device is still offline, so these bytes come from the stored copy.
    expect(await read(ani, after[2]!.mediaId)).toBe('content of voice-75.m4a');
    expect(after[3]).toMatchObject({ kind: 'image', text: 'Picture 1.webp' });

    goOffline(false);
    budi.open(chatId);
    await world.pass(60_000);
    const names = ['voice-75.m4a', '1.webp', '2.webp', '3.webp'];
    const received = shown(budi, chatId);
    const files = received.filter(({ fileName }) => fileName);
    // Files may arrive in another order than they were sent, so the names are compared sorted. The
    // captions below are not sorted, because an album has to keep its order.
    expect(files.map(({ fileName }) => fileName).sort()).toEqual(names.toSorted());
    // The recording has an empty caption, which `text || []` turns into nothing.
    expect(files.flatMap(({ text }) => text || [])).toEqual([
      'Picture 1.webp',
      'Picture 2.webp',
      'Picture 3.webp',
    ]);
    // Equal lists of ids show that nothing is missing and nothing arrived twice.
    expect(received.map(({ id }) => id).sort()).toEqual(before.map(({ id }) => id).sort());
    const voice = files.find(({ id }) => id === after[2]!.id);
    expect(await read(budi, voice!.mediaId)).toBe('content of voice-75.m4a');
    expect(voice).toMatchObject({ replyTo });
    expect([await kept(ani), await ani.store.getMeta('outbox')]).toEqual([0, null]);
  },
);

test('a file waits for the connection, however long that takes and however often the app ends', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  ani.chats.sendFile(chatId, PHOTO);
  await world.pass(600_000);
  // Eight rounds are twice the four uploads after which a file that breaks off each time is left
  // to the user, as tested below. Attempts without a connection must not count towards that.
  for (let count = 0; count < 8; count++) {
    await restart(ani);
    await world.pass(20_000);
  }
  goOffline(false);
  await world.pass(60_000);
  expect(labels(ani, chatId)).toEqual(['photo.webp']);
  expect(shown(ani, chatId)[0]!.status).toBe('sent');
});

test.each([
  ['small', VOICE],
  ['large', file('large.webp', { body: new Uint8Array(LARGE), size: LARGE })],
])('a %s file is not given up because the network is dead for long', async (_, sent) => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  const { network } = world;
  const { exchange } = network;
  // Unlike `goOffline`, this lets each request hang for 30 s before it fails, so every attempt
  // takes long. The signal can end the wait sooner.
  network.exchange = async ({ signal }) => {
    await delay(30_000, signal);
    throw new TypeError('network request failed');
  };
  ani.chats.sendFile(chatId, sent);
  await world.pass(900_000);
  // The restart in the middle shows that the long failure isn't held against the file afterwards
  // either.
  await restart(ani);
  await world.pass(900_000);
  network.exchange = exchange;
  await world.pass(120_000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sent']);
});

test('on a good connection no photo is written; leaving the app stores it', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  const put = vi.spyOn(ani.store, 'putMedia');
  ani.chats.sendFile(chatId, PHOTO);
  await world.pass(5000);
  // The photo was sent without a single call of `putMedia`, so a photo isn't written as long as
  // its upload goes well.
  expect([shown(ani, chatId)[0]!.status, put.mock.calls.length]).toEqual(['sent', 0]);
  await world.service.control('/fault', { path: '*/media', delayMs: 8000 });
  ani.chats.sendFile(chatId, file('second.webp'));
  await world.pass(1000);
  // The upload is held for 8 s and has run for one, so the photo is still in memory alone. `pause`
  // has to write it within the 100 ms before the app is killed.
  ani.chats.pause();
  await world.pass(100);
  await restart(ani);
  ani.chats.resume();
  await world.pass(10_000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sent', 'sent']);
});

test('a photo outlives the app from its first failed attempt on', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  await world.service.control('/fault', { path: '*/media', status: 503 });
  // The first attempt meets the 503 and the second hangs for 60 s, so the app is killed in the
  // middle of the second. `pause` isn't called, which leaves the failed attempt as the reason for
  // storing the photo.
  await world.service.control('/fault', { path: '*/media', delayMs: 60_000 });
  ani.chats.sendFile(chatId, PHOTO);
  await world.pass(3000);
  await restart(ani);
  await world.pass(20_000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sent']);
});

test('a recording is stored although another app never hands over its file', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // The promise never settles, so a step that waited for this file before storing the next one
  // would never get to the recording.
  const reading = vi.spyOn(localAddresses, 'read').mockReturnValue(new Promise(() => {}));
  // `localAddresses` is shared by the tests, so the replacement must go even if this test fails.
  onTestFinished(() => reading.mockRestore());
  ani.chats.sendFile(chatId, file('other.pdf', { body: { uri: 'content://other/1' } }));
  // Each time the user leaves the app, it tries to store the file.
  for (let count = 0; count < 3; count++) {
    ani.chats.pause();
    ani.chats.resume();
  }
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(31_000);
  expect(await kept(ani)).toBe(1);
});

test('files that other apps never hand over do not block all uploads', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  const reading = vi.spyOn(localAddresses, 'read').mockReturnValue(new Promise(() => {}));
  onTestFinished(() => reading.mockRestore());
  // Three such files can take up all the places for uploads at once, as the test about leaving the
  // app relies on too. The recording gets its turn only if they give up their places.
  for (const name of ['1.pdf', '2.pdf', '3.pdf']) {
    ani.chats.sendFile(chatId, file(name, { body: { uri: `content://other/${name}` } }));
  }
  await world.pass(1000);
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(35_000);
  expect(shown(ani, chatId).at(-1)).toMatchObject({ fileName: VOICE.name, status: 'sent' });
  // One of them may still wait to be read, which would hold up the next tests.
  await world.pass(120_000);
});

/** Other apps take so long to hand over their files. */
function slowApps(msOf: (uri: string) => number) {
  const copying = vi.spyOn(cacheFiles, 'copy');
  const reading = vi.spyOn(localAddresses, 'read').mockResolvedValue(Uint8Array.of(1));
  onTestFinished(() => [copying, reading].forEach((spy) => void spy.mockRestore()));
  // Imitates a real copy: after the delay there is a file at `path`, so later steps find it in the
  // cache. Here it is a single byte.
  copying.mockImplementation((uri, path) =>
    delay(msOf(uri)).then(() => cacheFiles.write(path, Uint8Array.of(1))),
  );
  return { copying, reading };
}
const otherFile = (name: string) => file(name, { body: { uri: `content://other/${name}` } });

test('files that other apps hand over late are stored, and no other file waits for them', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  // The files come after 45 s, except for one that would take 1e9 ms, more than eleven days, and
  // so never comes within the test.
  const { copying } = slowApps((uri) => (uri.endsWith('never.pdf') ? 1e9 : 45_000));
  for (const name of ['1.pdf', '2.pdf', 'never.pdf', 'cancelled.pdf']) {
    ani.chats.sendFile(chatId, otherFile(name));
  }
  // Leaving the app makes it try to store the files while their copying is still under way. It
  // must not start a second copy of any of them.
  ani.chats.pause();
  ani.chats.resume();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(1000);
  expect(shown(ani, chatId).at(-1)!.status).toBe('sent');
  // The recording was sent last, so the row before it is "cancelled.pdf".
  ani.chats.cancelUpload(chatId, shown(ani, chatId).at(-2)!.id);
  goOffline();
  await world.pass(60_000);
  // After 61 s "1.pdf" and "2.pdf" are stored. There were four calls of `copy` for four files, so
  // leaving the app and returning added none.
  expect([await kept(ani), copying.mock.calls.length, ani.notices]).toEqual([2, 4, []]);

  await restart(ani);
  goOffline(false);
  await world.pass(60_000);
  // The recording and the two files that came in time.
  expect(onServer(chatId)).toHaveLength(3);
  const lost = shown(ani, chatId).find(({ status }) => status === 'failed')!;
  // No copy of this file was stored, and the restart ended the copying, so a retry can do no more
  // than tell the user that the source is gone.
  ani.chats.retry(chatId, lost);
  await world.pass(1000);
  expect([lost.fileName, ani.notices]).toEqual(['never.pdf', [t('shared.file.sourceGone')]]);
});

test('what another app hands over after minutes goes out when it comes, and others pass it', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  // The two images come one second apart after six minutes. "cancelled.webp" would come after 40
  // s, which is after it was cancelled.
  const msOf = {
    '1.webp': 360_000,
    '2.webp': 361_000,
    'cancelled.webp': 40_000,
    'never.webp': 1e9,
  };
  slowApps((uri) => msOf[uri.split('/').at(-1) as keyof typeof msOf]);
  for (const name of Object.keys(msOf)) ani.chats.sendFile(chatId, otherFile(name));
  ani.chats.sendFile(chatId, PHOTO);
  const statuses = () => shown(ani, chatId).map(({ fileName, status }) => `${fileName} ${status}`);
  await world.pass(32_000);
  expect(statuses()).toEqual([
    '1.webp sending',
    '2.webp sending',
    'cancelled.webp sending',
    'never.webp sending',
    'photo.webp sent',
  ]);
  expect(ani.chats.cancelUpload(chatId, shown(ani, chatId)[2]!.id)).toBe(true);
  // Starts a new count: the photo's upload is not among the two that are expected below.
  await people.requests(/./);
  // The upload of the first one ends after that of the second.
  await world.service.control('/fault', { path: '*/media', delayMs: 5000 });
  // Brings the time to 372 s. "1.webp" comes at 360 s and its upload is held until about 365 s,
  // while "2.webp" comes at 361 s and is uploaded at once. It has to wait for the first one before
  // it is posted.
  await world.pass(340_000);
  // The photo stands first now, because the late images take their place when they go out and not
  // when they were chosen.
  expect(statuses()).toEqual([
    'photo.webp sent',
    '1.webp sent',
    '2.webp sent',
    'never.webp sending',
  ]);
  expect(await people.requests(UPLOADS)).toHaveLength(2);
  await world.pass(300_000);
  expect(statuses().at(-1)).toBe('never.webp failed');
});

test('a file that another app streams arrives whole, although its copy is empty', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  const { copying, reading } = slowApps(() => 0);
  // The copy succeeds but holds no bytes, as can happen with a source that is produced while it is
  // read. An empty copy must not be sent; the bytes have to come from the original address.
  copying.mockImplementation((_, path) => cacheFiles.write(path, new Uint8Array(0)));
  // Tells the two addresses apart: the original gives "streamed", the copy in the cache gives
  // nothing.
  reading.mockImplementation(async (uri) =>
    new TextEncoder().encode(uri.startsWith('content:') ? 'streamed' : ''),
  );
  ani.chats.sendFile(chatId, otherFile('1.pdf'));
  budi.open(chatId);
  await world.pass(10_000);
  expect(await read(budi, shown(budi, chatId).at(-1)!.mediaId)).toBe('streamed');
});

test('leaving the app reads the files of other apps one at a time, and their copies do not stay', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // The others wait for these to be uploaded.
  await world.service.control('/fault', { path: '*/media', delayMs: 20_000, times: 3 });
  for (let count = 0; count < 3; count++) ani.chats.sendFile(chatId, VOICE);
  await world.pass(1000);
  // Put in place after a second. The recordings are not among the steps below, so they had been
  // written by then, while the documents are still waiting for an upload and not stored.
  const { reading } = slowApps(() => 100);
  const steps: string[] = [];
  reading.mockImplementation(async () => {
    steps.push('read');
    return Uint8Array.of(1);
  });
  const { putMedia } = ani.store;
  // Notes the step after the write has ended, so "stored" can't appear before the bytes are in the
  // store.
  ani.store.putMedia = async (...media) => {
    await putMedia(...media);
    steps.push('stored');
  };
  for (const name of ['1.pdf', '2.pdf', 'cancelled.pdf']) {
    ani.chats.sendFile(chatId, otherFile(name));
  }
  ani.chats.pause();
  // Cancelled right after leaving, while the first document is being read, so its own turn has not
  // come yet.
  ani.chats.cancelUpload(chatId, shown(ani, chatId).at(-1)!.id);
  await world.pass(5000);
  // A second "read" before the first "stored" would mean that two files were in memory together.
  // The cancelled one is not read at all.
  expect(steps).toEqual(['read', 'stored', 'read', 'stored']);
  ani.chats.resume();
  await world.pass(60_000);
  // Three recordings and two documents arrive, and the temporary copies are gone from the cache.
  expect([onServer(chatId).length, await cacheFiles.list('cache')]).toEqual([5, []]);
});

test('a file of this app that could not be read for a moment is stored later', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  const reading = vi.spyOn(localAddresses, 'read').mockResolvedValue(Uint8Array.of(1));
  onTestFinished(() => reading.mockRestore());
  await world.service.control('/fault', { path: '*/media', delayMs: 60_000 });
  // A `file:` address belongs to this app, unlike the `content:` addresses of the other tests.
  ani.chats.sendFile(chatId, file('a.webp', { body: { uri: 'file:///a.webp' } }));
  await world.pass(1000);
  // Applies to one call: the first `pause` fails to read the file and stores nothing, the second
  // succeeds. So one failed read must not mark the file as impossible to store.
  reading.mockRejectedValueOnce(new Error('out of memory'));
  for (const copies of [0, 1]) {
    ani.chats.pause();
    await world.pass(1000);
    expect(await kept(ani)).toBe(copies);
  }
});

test('the longest voice message does not wait for a video, also in an encrypted chat', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  // Applies to the first upload, which is the video's. It stays busy for five minutes, while the
  // recording has to be out after five seconds.
  await world.service.control('/fault', { path: '*/media', delayMs: 300_000 });
  const sized = (size: number) => ({ body: new Uint8Array(size), size });
  ani.chats.sendFile(chatId, file('video.mp4', { ...sized(LARGE), type: 'video/mp4' }));
  await world.pass(1000);
  // 300 seconds at 8,000 bytes each.
  ani.chats.sendFile(chatId, file('voice-300.m4a', sized(2_400_000)));
  await world.pass(5000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sending', 'sent']);
});

test('a picked photo is never stored with its place; after a restart it must be chosen again', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // Starts a new count, so that the check at the end sees the uploads of this test alone.
  await people.requests(/./);
  const preparing = deferred<PreparedFile>();
  // Settles the promise at the end, so that nothing keeps waiting for it.
  onTestFinished(() => preparing.reject(new Error('too late')));
  ani.chats.sendFile(chatId, file('IMG_1.jpg', { prepare: () => preparing.promise }), 'Look');
  ani.chats.pause();
  await world.pass(1000);
  // The original may contain the place where it was taken. Until `prepare` has delivered, there is
  // nothing that may be written, not even when the user leaves.
  expect(await kept(ani)).toBe(0);
  await restart(ani);
  ani.chats.resume();
  await world.pass(60_000);
  const [row] = shown(ani, chatId);
  // The caption survives the restart, but the bytes and the `prepare` function do not, so the row
  // can't be sent by itself.
  expect(row).toMatchObject({ text: 'Look', status: 'failed' });
  // Nobody has asked for this file yet. The notice comes with the user's retry.
  expect(ani.notices).toEqual([]);
  ani.chats.retry(chatId, row!);
  await world.pass(1000);
  expect(ani.notices).toEqual([t('shared.file.sourceGone')]);
  expect([shown(ani, chatId)[0]!.status, await people.requests(UPLOADS)]).toEqual(['failed', []]);
});

test('a picked photo that is too large once it is prepared is refused, and not stored', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  // One byte over the limit. The picked file itself has just a few bytes, so the size must be
  // checked again after the preparation.
  const size = E2EE_MAX_FILE + 1;
  const prepare = async () => file('large.webp', { body: new Uint8Array(size), size });
  ani.chats.sendFile(chatId, file('IMG_1.jpg', { prepare }));
  await world.pass(5000);
  // `rejected` sets this apart from a failure that a retry could get over.
  expect(shown(ani, chatId)).toMatchObject([{ status: 'failed', rejected: true }]);
  expect(await kept(ani)).toBe(0);
});

test('a photo that was prepared after the user had left the app is stored as prepared', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  goOffline();
  const prepared = file('scrubbed.webp');
  // Is ready 2 s after the user has left the app. The restart follows 100 ms later, so the result
  // has to be stored at once, without waiting for the next `pause`.
  const prepare = () => delay(2000).then(() => prepared);
  ani.chats.sendFile(chatId, file('IMG_1.jpg', { prepare }));
  ani.chats.pause();
  await world.pass(2100);
  await restart(ani);
  goOffline(false);
  ani.chats.resume();
  budi.open(chatId);
  await world.pass(30_000);
  const [row] = shown(budi, chatId);
  // The name is that of the prepared file, so the receiver sees nothing of the original one.
  expect(row).toMatchObject({ fileName: 'scrubbed.webp' });
  expect(await read(budi, row!.mediaId)).toBe('content of scrubbed.webp');
});

test('others can clear the chat, and its messages can expire, without taking an unsent file', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  // Messages expire after 86,400 s, which is one day. The clock is later moved on by two days, so
  // the unsent file is older than that when the app starts again.
  await during(budi.chats.setRetention(chatId, 86_400));
  await during(budi.chats.send(chatId, 'Old'));
  await world.pass(4000);
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(1000);
  ani.kill();
  goOffline(false);
  await during(budi.chats.clearAll(chatId));
  await world.service.control('/clock', { addMs: 2 * 86_400_000 });
  // The chat is cleared and pruned before the file can be uploaded.
  const busy = { method: 'POST', path: '*/media', status: 429, retryAfter: 300 };
  // Keeps the file back for 300 s after the start. Clearing and expiry are applied in that time,
  // and the 400 s that pass leave room for the upload afterwards.
  await world.service.control('/fault', busy);
  ani.start();
  await world.pass(400_000);
  // Budi's "Old" is gone, which shows that the chat was really cleared.
  expect(labels(ani, chatId)).toEqual(['voice-75.m4a']);
  expect(onServer(chatId).at(-1)).toMatchObject({ id: shown(ani, chatId)[0]!.id });
});

test('the stored copy is sent if another app has withdrawn its file', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  const reading = vi.spyOn(localAddresses, 'read');
  onTestFinished(() => reading.mockRestore());
  reading.mockImplementation(async () => new TextEncoder().encode('from another app'));
  goOffline();
  ani.chats.sendFile(chatId, file('a.webp', { body: { uri: 'content://other/1' } }));
  // Offline for 20 s, so the attempts fail and the file is copied into the store while its source
  // can still be read.
  await world.pass(20_000);
  // From now on the original address gives an error, and the stored copy is the remaining source.
  reading.mockRejectedValue(new Error('permission denied'));
  goOffline(false);
  budi.open(chatId);
  await world.pass(60_000);
  expect(await read(budi, shown(budi, chatId)[0]!.mediaId)).toBe('from another app');
});

/**
 * Some of these return a promise and some may not, hence `unknown`; the test wraps the result with
 * `Promise.resolve`.
 */
const ways: Record<string, (device: Device, chatId: string, id: string) => unknown> = {
  cancelling: (device, chatId, id) => device.chats.cancelUpload(chatId, id),
  removing: (device, chatId, id) => device.chats.removeLocal(chatId, id),
  clearing: (device, chatId) => device.chats.clearLocal(chatId),
  leaving: (device, chatId) => device.chats.leave(chatId),
  erasing: (device) => device.store.wipe(),
};

test.each(Object.keys(ways))('%s drops an unsent file and its copy', async (way) => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  // A group rather than a chat of two, so that leaving can be tested like the other ways.
  const chatId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await during(ani.chats.setStorage(chatId, 'device'));
  await world.pass(3000);
  // Later uploads wait as well.
  const busy = { method: 'POST', path: '*/media', status: 429, retryAfter: 60, times: 9 };
  await world.service.control('/fault', busy);
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(3000);
  // Checked first, because the zero further down would mean nothing if the copy had never been
  // written.
  expect(await kept(ani)).toBe(1);
  await during(Promise.resolve(ways[way]!(ani, chatId, shown(ani, chatId).at(-1)!.id)));
  await world.pass(3000);
  expect([await kept(ani), await ani.store.getMeta('outbox')]).toEqual([0, null]);
  await restart(ani);
  // Longer than the 60 s after which the server allows another upload, so a file that was still
  // listed somewhere would go out now.
  await world.pass(200_000);
  expect(onServer(chatId)).toEqual([]);
});

test('what the user has erased is not written again, although it is still sent', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  ani.chats.sendFile(chatId, PHOTO);
  await world.pass(1000);
  await people.during(ani.store.wipe());
  // Watches from after the erasure on; writes before it don't count.
  const put = vi.spyOn(ani.store, 'putMedia');
  // Leaving the app normally stores a waiting photo. After the erasure it must not, although the
  // file is still in memory and goes out from there when the connection is back.
  ani.chats.pause();
  await world.pass(20_000);
  expect(put).not.toHaveBeenCalled();
  ani.chats.resume();
  goOffline(false);
  await world.pass(20_000);
  expect(onServer(chatId)).toHaveLength(1);
});

test.each(['reads', 'deletes'])(
  'the copy also goes if the answer got lost, and the user %s the message',
  async (what) => {
    const { world } = people;
    const { ani, chatId } = await people.pair();
    world.network.exchange = async ({ send, signal }) => {
      // The number of messages shows whether this request was the post that the server accepted.
      // Any other request gets its answer as usual; this one fails after 15 s.
      const before = onServer(chatId).length;
      const answer = await send();
      if (onServer(chatId).length === before) return answer;
      await delay(15_000, signal);
      throw new TypeError('network request failed');
    };
    ani.chats.sendFile(chatId, VOICE);
    await world.pass(3000);
    // The row has its `seq` after 3 s although the post is still unanswered, so the device learned
    // of the message from the server in another way.
    const [{ id, seq }] = shown(ani, chatId) as [MessageRow];
    if (what === 'reads') ani.open(chatId);
    else ani.chats.remove(chatId, [id], undefined, () => seq);
    // By then 23 s have passed, and the answer was lost after 15. The copy must go even though the
    // post itself never reports success.
    await world.pass(20_000);
    expect([await kept(ani), await ani.store.getMeta('outbox')]).toEqual([0, null]);
  },
);

test('the copy is kept until the post is answered, although a pass shows the message before', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  ani.open(chatId);
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(15_000);
  await restart(ani);
  // Here the answer does arrive, but 15 s late. Meanwhile the device sees its own message coming
  // from the server and must not take that as a reason to drop the copy.
  world.network.exchange = async ({ send, signal }) => {
    const before = onServer(chatId).length;
    const answer = await send();
    if (onServer(chatId).length > before) await delay(15_000, signal);
    return answer;
  };
  goOffline(false);
  // Starts a new count, so that downloads from before the connection came back are left out.
  await people.requests(/./);
  await world.pass(60_000);
  // The pass itself needs one.
  expect(await people.requests(/GET .*\/media/)).toHaveLength(1);
  expect(await kept(ani)).toBe(0);
});

test('a photo of an album does not overtake one that waits for the connection', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // As many as there are attempts in one turn.
  const fault = { method: 'POST', path: '*/messages', status: 503, times: 4 };
  // The uploads go through and the post of "1.webp" fails four times. If "2.webp" were posted in
  // the meantime, it would take its place.
  await world.service.control('/fault', fault);
  ani.chats.sendFile(chatId, file('1.webp', { batch: 'album' }));
  ani.chats.sendFile(chatId, file('2.webp', { batch: 'album' }));
  await world.pass(60_000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sent', 'sent']);
  expect(labels(ani, chatId)).toEqual(['1.webp', '2.webp']);
});

test('an unsent file waits for its account, and the next one does not send it', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  const { api, userId: meId, store: local } = ani;
  // The engine is created directly, without a device around it, so that one engine can pass from
  // one account to another.
  const input = { api, local, meId, enabled: true, setChats() {}, isVisible: () => true };
  await world.service.control('/fault', { path: '*/media', delayMs: 60_000 });
  const engine = createLiveChats(input);
  await world.pass(2000);
  engine.snapshot().sendFile(chatId, VOICE);
  await world.pass(1000);
  engine.snapshot().sendFile(chatId, PHOTO);
  // Nothing is awaited after the photo was sent, so it has had no time to be stored before the
  // account ends. Ending the account has to see to that itself.
  engine.update({ ...input, enabled: false, local: undefined, meId: undefined });
  engine.update({ ...input, api: budi.api, local: budi.store, meId: budi.userId });
  await world.pass(20_000);
  engine.stop();
  // Both files stay in Ani's store, none gets into Budi's, and nothing was sent under his name.
  expect([await kept(ani), await kept(budi), onServer(chatId)]).toEqual([2, 0, []]);
  // A new engine with Ani's store finds both files and sends them as hers.
  const later = createLiveChats(input);
  onTestFinished(later.stop);
  await world.pass(20_000);
  expect(onServer(chatId).map(({ authorId }) => authorId)).toEqual([ani.userId, ani.userId]);
});

test.each(['file:///1.webp', 'content://other/1.webp'])(
  '%s goes on when a change of language starts the account again',
  async (uri) => {
    const { world } = people;
    const { ani, chatId } = await people.pair();
    const { copying, reading } = slowApps(() => 400);
    reading.mockImplementation(async () => {
      // Reading takes 400 ms, so the change of account can fall into it. As many files as were
      // copied must still be in the cache, or a copy was removed while somebody still needed it.
      await delay(400);
      // The copy of the other app's file must still be there.
      expect(await cacheFiles.list('cache')).toHaveLength(copying.mock.calls.length);
      return Uint8Array.of(1);
    });
    const { api, userId: meId, store: local } = ani;
    const input = { api, local, meId, enabled: true, setChats() {}, isVisible: () => true };
    await world.service.control('/fault', { path: '*/media', delayMs: 60_000 });
    const engine = createLiveChats(input);
    await world.pass(2000);
    engine.snapshot().sendFile(chatId, file('1.webp', { body: { uri } }));
    await world.pass(1000);
    engine.update({ ...input, enabled: false, local: undefined, meId: undefined });
    // Starts at once, while the old engine may still be storing the file. Both work on the same
    // store, yet the file must go out exactly once.
    const next = createLiveChats(input);
    onTestFinished(next.stop);
    await world.pass(10_000);
    expect(onServer(chatId)).toHaveLength(1);
  },
);

test('the sender can open an encrypted file, although the phone was full and killed in between', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  const { network, service } = world;
  const { exchange } = network;
  network.exchange = async ({ send }) => {
    const before = service.state.media.size;
    const answer = await send();
    // The storage is full just when the upload has ended, so what the device learned from it can't
    // be stored for a second.
    if (service.state.media.size > before) ani.fillStore(1000);
    // Ends the app once the server has the message but before the answer gets back.
    if (onServer(chatId).some(({ mediaId }) => mediaId)) ani.kill();
    return answer;
  };
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(10_000);
  // Shows that the app was really killed, without which the rest would test nothing.
  expect(ani.isRunning).toBe(false);
  network.exchange = exchange;
  ani.start();
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(30_000);
  // The restarted app repeats the post with the file that is already on the server instead of
  // uploading it again.
  expect(service.state.media.size).toBe(1);
  for (const device of [ani, budi]) {
    const [row, ...others] = shown(device, chatId);
    expect([await read(device, row!.mediaId), others]).toEqual(['content of voice-75.m4a', []]);
  }
});

test('a full phone sends the file from memory without delay', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  ani.fillStore(60_000);
  ani.chats.sendFile(chatId, VOICE);
  ani.chats.sendFile(chatId, PHOTO);
  await world.pass(1000);
  expect(shown(ani, chatId).map(({ status }) => status)).toEqual(['sent', 'sent']);
  // The storage has had room for a minute by now. A copy that was waiting to be written must not
  // be stored late for a file that is already sent.
  await world.pass(120_000);
  expect([await kept(ani), await ani.store.getMeta('outbox')]).toEqual([0, null]);
});

test('an album goes out although a full phone can not store its own copies', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  await world.pass(3000);
  ani.fillStore(150_000);
  for (const name of ['1.webp', '2.webp', '3.webp']) {
    ani.chats.sendFile(chatId, file(name, { batch: 'album' }));
  }
  // The storage stays full for 150 s, so all three have to be out long before their own copies can
  // be kept.
  await world.pass(60_000);
  expect(onServer(chatId)).toHaveLength(3);
  // Brings the time to 260 s, so there has been room again for a while.
  await world.pass(200_000);
  expect(labels(ani, chatId)).toEqual(['1.webp', '2.webp', '3.webp']);
  expect([await kept(ani), await ani.store.getMeta('outbox')]).toEqual([0, null]);
});

test('a file stays on screen if a full phone can not forget it when it is cancelled', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await world.service.control('/fault', { path: '*/media', delayMs: 30_000 });
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(2000);
  const [{ id }] = shown(ani, chatId) as [MessageRow];
  // The file is already stored and listed. With the storage full, cancelling can't take it off
  // that list.
  ani.fillStore(10_000);
  ani.chats.cancelUpload(chatId, id);
  await world.pass(11_000);
  // If the row disappeared here, the stored file would come back at the next start and be sent
  // against the user's wish. It stays, so that the user can remove it later.
  expect(shown(ani, chatId)).toMatchObject([{ id, status: 'failed' }]);
  await during(ani.chats.removeLocal(chatId, id));
  await restart(ani);
  await world.pass(60_000);
  expect([onServer(chatId), await kept(ani)]).toEqual([[], 0]);
});

test('what a full phone could not store is stored when it has room again', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  ani.fillStore(5000);
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  // The storage is full for the first 5 s. In the rest of the time the copy has to be written
  // without a new event from the user, because the restart leaves nothing in memory.
  await world.pass(120_000);
  await restart(ani);
  goOffline(false);
  await world.pass(60_000);
  expect(onServer(chatId)).toHaveLength(1);
});

test.each(['breaks off', 'ends the connection', 'ends the app'])(
  'an upload that %s every time is soon left to the user',
  async (what) => {
    const { world } = people;
    const { ani, chatId } = await people.pair();
    const { network, service } = world;
    const { exchange } = network;
    const { media } = service.state;
    network.exchange = async ({ device, send }) => {
      const before = media.size;
      const answer = await send();
      // Nothing new is stored on the server, so this isn't an upload and gets its answer. An
      // upload arrives whole, but the device sees a failure.
      if (media.size === before) return answer;
      if (what === 'ends the connection') network.offlineUntil.set(device, elapsedMs() + 20_000);
      if (what === 'ends the app') ani.kill();
      throw new TypeError('network request failed');
    };
    ani.chats.sendFile(chatId, VOICE);
    // Ten rounds of a minute each, far more than are needed, so that the number of uploads would
    // go on growing if there were no limit.
    for (let count = 0; count < 10; count++) {
      await world.pass(60_000);
      await restart(ani);
    }
    // Each of these uploads reached the server and cost data, so they count, unlike attempts
    // without a connection. After four the file is left to the user, even across restarts.
    expect(media.size).toBe(4);
    network.exchange = exchange;
    await world.pass(60_000);
    // The working network alone doesn't bring the file back; that takes the user's retry.
    expect(onServer(chatId)).toEqual([]);
    ani.chats.retry(chatId, shown(ani, chatId)[0]!);
    await world.pass(5000);
    expect(onServer(chatId)).toHaveLength(1);
  },
);

test('a file on which the app crashes does not end it at every start', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(15_000);
  ani.kill();
  goOffline(false);
  // Reading the copy takes more memory than the phone has.
  const reads = vi.spyOn(ani.store, 'getMedia').mockImplementation(async () => {
    ani.kill();
    return null;
  });
  for (let starts = 0; starts < 10; starts++) {
    ani.start();
    await world.pass(20_000);
  }
  // At most four of the ten starts read the copy. The later ones leave it alone, so the app stays
  // up and shows the file as failed.
  expect(reads.mock.calls.length).toBeLessThanOrEqual(4);
  expect(ani.isRunning).toBe(true);
  expect(shown(ani, chatId)).toMatchObject([{ status: 'failed' }]);
});

test('a file whose copy could not be read for a while goes out by itself', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  ani.chats.sendFile(chatId, VOICE);
  await world.pass(20_000);
  // The copy is there but can't be read, which is not the same as a missing copy: the file has to
  // be tried again and must not be given up.
  const reading = vi.spyOn(ani.store, 'getMedia').mockRejectedValue(new Error('disk I/O error'));
  await restart(ani);
  goOffline(false);
  await world.pass(30_000);
  reading.mockRestore();
  await world.pass(120_000);
  expect(onServer(chatId)).toHaveLength(1);
});

test('large files are in memory one at a time, also after a restart', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  goOffline();
  // The three files share one array here; what counts is when each stored copy is read after the
  // restart.
  const body = new Uint8Array(LARGE);
  for (const name of ['1.webp', '2.webp', '3.webp']) {
    ani.chats.sendFile(chatId, file(name, { body, size: LARGE }));
  }
  await world.pass(20_000);
  await restart(ani);
  await world.service.control('/fault', { path: '*/media', delayMs: 5000, times: 3 });
  goOffline(false);
  const { getMedia } = ani.store;
  const readAt: number[] = [];
  // Notes the time of each read and then passes the call on to the real store.
  ani.store.getMedia = (id) => {
    readAt.push(elapsedMs());
    return getMedia(id);
  };
  await world.pass(60_000);
  expect(onServer(chatId)).toHaveLength(3);
  // With fewer than three reads the missing times become 0, which makes a difference negative and
  // lets the check fail. A gap of 5 s means that the next copy was read after the upload before it
  // had ended.
  const [first = 0, second = 0, third = 0] = readAt;
  expect([second - first >= 5000, third - second >= 5000]).toEqual([true, true]);
});

test('a start removes copies without a message, but not if it can not read the outbox', async () => {
  const { world } = people;
  const { ani } = await people.pair();
  const createdAt = new Date().toISOString();
  const copy = { mediaId: keptId('m1'), seq: 0, createdAt, mime: 'audio/mp4' };
  // No entry of the outbox belongs to this copy, as if the app had been ended between two writes.
  await ani.store.putMedia('unsent', { ...copy, bytes: Uint8Array.of(1) });
  await ani.store.setMeta('outbox', 'damaged');
  await restart(ani);
  await world.pass(10_000);
  // From a damaged list the app can't tell which copies still belong to a message, so it must not
  // delete any.
  expect(await kept(ani)).toBe(1);
  // An absent list is a valid empty one, so the next start knows that nobody needs the copy.
  await ani.store.setMeta('outbox', null);
  await restart(ani);
  await world.pass(10_000);
  expect(await kept(ani)).toBe(0);
});
