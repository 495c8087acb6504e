/*
 * Plays file sending through between simulated people and a simulated service, then checks the
 * rows on both devices, the requests made, the notices and what the stores hold. A test usually
 * sets a fault on the service, sends a file, lets time pass and looks at the state at chosen
 * moments. The durations matter: they decide whether a file is caught while it is prepared,
 * uploaded, held back or posted. The release hook of each built file writes to one shared list,
 * which shows when the sender let go of its source.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { E2EE_MAX_FILE } from '#/crypto/sealedFile';
import type { OutgoingFile } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { localAddresses } from '#/platform/localAddresses';
import { createPeople, type People } from '#test/simulation/people';
import { sizeProblem } from './fileJobs';
import { uploadProgress } from './uploadProgress';

const UPLOADS = /POST .*\/media/;
const POSTS = /POST .*\/messages$/;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const released: string[] = [];
// Emptied in place, because the release hooks push into this same array. Names left from an
// earlier test would break the exact comparisons.
beforeEach(() => void released.splice(0));

/**
 * The size is a fixed 20 and not the length of the body, so a test about limits has to pass its
 * own size.
 */
const file = (name: string, more: Partial<OutgoingFile> = {}): OutgoingFile => ({
  body: new TextEncoder().encode(`content of ${name}`),
  name,
  type: 'text/plain',
  size: 20,
  // Records the name as the test gave it, even where the row shows a cleaned or a prepared one.
  release: () => released.push(name),
  ...more,
});

const files = (device: Awaited<ReturnType<People['phone']>>, chatId: string) =>
  device.row(chatId)!.messages.filter(({ kind }) => kind !== 'system');

// One post loses its answer and one gets a 503, which still leaves room within the four attempts
// of a run. The upload must not be repeated with them, and the receiver must see a single row.
test('a file is uploaded once and arrives once, however often its message is posted', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  await people.requests(/./);
  const fault = { method: 'POST', path: `/v1/conversations/${chatId}/messages` };
  await world.service.control('/fault', { ...fault, lose: true });
  await world.service.control('/fault', { ...fault, status: 503 });
  // The name holds U+202E, which turns the direction of the text after it and could disguise an
  // extension. The row drops it, while the release hook still reports the name as given.
  expect(ani.chats.sendFile(chatId, file('a\u202e.txt'), 'Look')).toBe(true);
  expect(files(ani, chatId)).toMatchObject([
    { kind: 'file', fileName: 'a.txt', text: 'Look', status: 'sending' },
  ]);
  await world.pass(10_000);
  expect(await people.requests(UPLOADS)).toHaveLength(1);
  budi.open(chatId);
  await world.pass(4000);
  expect(files(budi, chatId)).toMatchObject([{ kind: 'file', fileName: 'a.txt', text: 'Look' }]);
  expect([files(ani, chatId)[0]!.status, released, uploadProgress.busy]).toEqual([
    'read',
    ['a\u202e.txt'],
    false,
  ]);
});

// Cancelling is possible until the outbox entry says that the file is uploaded. The first half
// cancels 1 s into a delayed upload, the second half during a delayed post.
test('an upload cancelled half-way leaves no trace; one that is done can not be cancelled', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  await world.service.control('/fault', { path: '*/media', delayMs: 5000 });
  ani.chats.sendFile(chatId, file('slow.txt'));
  await world.pass(1000);
  const { id } = files(ani, chatId)[0]!;
  expect(uploadProgress.get(id)).toBeNull();
  expect(ani.chats.cancelUpload(chatId, id)).toBe(true);
  // Checked without waiting in between: the row, the progress and the source are all let go within
  // the call itself.
  expect([files(ani, chatId), uploadProgress.busy, released]).toEqual([[], false, ['slow.txt']]);
  await people.requests(/./);
  // Longer than the 5 s delay, so an upload that went on in spite of the cancel would have led to
  // a post by now.
  await world.pass(20_000);
  expect([await people.requests(POSTS), ani.notices]).toEqual([[], []]);

  await world.service.control('/fault', { path: '*/messages', delayMs: 5000 });
  ani.chats.sendFile(chatId, file('sent.txt'));
  await world.pass(1000);
  // Here only the post is delayed. The upload is over after 1 s, so the call changes nothing and
  // the message still becomes sent.
  expect(ani.chats.cancelUpload(chatId, files(ani, chatId)[0]!.id)).toBe(false);
  await world.pass(10_000);
  expect(files(ani, chatId)).toMatchObject([{ status: 'sent' }]);
});

test('files of one album are posted in the order they were given', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  // A held up upload lets others of the album overtake it, so the order of the posts has to come
  // from their turns and not from which upload ends first.
  await world.service.control('/fault', { path: '*/media', delayMs: 4000 });
  const names = ['1.txt', '2.txt', '3.txt', '4.txt'];
  for (const name of names) ani.chats.sendFile(chatId, file(name, { batch: 'album' }));
  await world.pass(15_000);
  budi.open(chatId);
  await world.pass(4000);
  expect(files(budi, chatId).map(({ fileName }) => fileName)).toEqual(names);
});

test('picked photos show at once, and only what is prepared from them leaves the device', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  await people.requests(/./);
  let running = 0;
  // Takes 1 s and fails if another call is still running when it ends, which proves that photos
  // are prepared one at a time. The second call fails in any case: that is photo 2, whose retry
  // later succeeds as the fourth call.
  const prepare = vi.fn(async (name: string) => {
    running += 1;
    await new Promise((resolve) => setTimeout(resolve, 1000));
    running -= 1;
    if (running > 0 || prepare.mock.calls.length === 2) throw new Error('out of memory');
    return { body: Uint8Array.of(1), name: `${name}.webp`, type: 'image/webp', size: 1 };
  });
  for (const name of ['1', '2', '3', '4']) {
    // The original is over the upload limit on purpose. The size of a file that is still to be
    // prepared is not checked when it is sent.
    const picked = { size: MAX_UPLOAD + 1, type: 'image/jpeg', prepare: () => prepare(name) };
    ani.chats.sendFile(chatId, file(`${name}.jpg`, { ...picked, batch: 'album' }));
  }
  void ani.chats.send(chatId, 'Look');
  const names = (device: typeof ani) =>
    files(device, chatId).map(({ fileName, text }) => fileName ?? text);
  // No time has passed yet, so the rows appear before any photo is prepared, in the order of the
  // calls.
  expect(names(ani)).toEqual(['1.jpg', '2.jpg', '3.jpg', '4.jpg', 'Look']);
  await world.pass(900);
  // Preparing takes 1000 ms and only 900 have passed, so the single post is the text, which does
  // not wait for the album.
  expect(await people.requests(POSTS)).toHaveLength(1);
  const { id } = files(ani, chatId).find(({ fileName }) => fileName === '3.jpg')!;
  expect([uploadProgress.get(id), ani.chats.cancelUpload(chatId, id)]).toEqual([null, true]);

  await world.pass(10_000);
  const failed = files(ani, chatId).find(({ status }) => status === 'failed')!;
  // Three calls for photos 1, 2 and 4: the cancelled photo 3 was never prepared, and the failure
  // of 2 did not stop 4.
  expect([failed.fileName, prepare.mock.calls.length]).toEqual(['2.jpg', 3]);
  expect(ani.notices).toEqual([t('shared.photo.failed')]);
  ani.chats.retry(chatId, failed);
  await world.pass(5000);
  budi.open(chatId);
  await world.pass(4000);
  // The order of posting: the text overtook the album, and photo 2 comes last because it was
  // retried after 4 had gone out. The sender's own rows move to the same order.
  expect(names(budi)).toEqual(['Look', '1.webp', '4.webp', '2.webp']);
  expect(names(ani)).toEqual(names(budi));
  expect((await people.requests(UPLOADS)).every((line) => line.endsWith('.webp'))).toBe(true);
});

test('a plain upload is repeated sealed if the chat became encrypted meanwhile', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // Both files can upload, but their posts are put off for 10 s. That leaves the time in which the
  // chat becomes encrypted, between upload and post.
  const busy = { method: 'POST', path: '*/messages', times: 2, status: 429, retryAfter: 10 };
  await world.service.control('/fault', busy);
  await people.requests(/./);
  ani.chats.sendFile(chatId, file('plain.txt'), 'Caption');
  // One byte over the limit for encrypted chats, so it is accepted now and refused once the chat
  // is encrypted.
  const large = new Uint8Array(E2EE_MAX_FILE + 1);
  ani.chats.sendFile(chatId, file('large.bin', { body: large, size: large.length }));
  await world.pass(1500);
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(20_000);
  const uploads = await people.requests(UPLOADS);
  // The small file went up twice, first under its name and then sealed as "blob". The large one
  // went up once, since it is too big to be sealed.
  expect(uploads.map((line) => line.split('name=')[1]).sort()).toEqual([
    'blob',
    'large.bin',
    'plain.txt',
  ]);
  budi.open(chatId);
  await world.pass(4000);
  expect(files(budi, chatId)).toMatchObject([
    { kind: 'file', fileName: 'plain.txt', text: 'Caption', secure: true },
  ]);
  const refused = files(ani, chatId).find(({ fileName }) => fileName === 'large.bin');
  expect(refused).toMatchObject({ status: 'failed', rejected: true });
  expect(ani.notices[0]).toMatch('10');
});

test('limits depend on the chat', () => {
  // Pairs of size and whether the chat is encrypted. Both limits are inclusive: E2EE_MAX_FILE
  // passes in an encrypted chat and one byte more does not, and the same holds for MAX_UPLOAD in a
  // plain one. An empty file is refused.
  const sizes: [number, boolean][] = [
    [0, false],
    [1, true],
    [E2EE_MAX_FILE, true],
    [E2EE_MAX_FILE + 1, true],
    [MAX_UPLOAD, false],
    [MAX_UPLOAD + 1, false],
  ];
  expect(sizes.map(([size, isEncrypted]) => Boolean(sizeProblem(size, isEncrypted)))).toEqual([
    true,
    false,
    false,
    true,
    false,
    true,
  ]);
});

test('a missing source is reported once, and the file can still be retried', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  const reading = vi.spyOn(localAddresses, 'read').mockRejectedValue(new Error('no such file'));
  // The spy sits on an object that other tests use too, so it is restored even if an expectation
  // here fails.
  onTestFinished(() => reading.mockRestore());
  ani.chats.sendFile(chatId, file('a.txt', { body: { uri: 'content://other/1' } }));
  await world.pass(2000);
  expect([files(ani, chatId)[0]!.status, ani.notices]).toEqual([
    'failed',
    [t('shared.file.sourceGone')],
  ]);
  reading.mockResolvedValue(Uint8Array.of(1));
  ani.chats.retry(chatId, files(ani, chatId)[0]!);
  await world.pass(5000);
  // The count is still 1: the successful retry adds no second notice.
  expect([files(ani, chatId)[0]!.status, ani.notices.length]).toEqual(['sent', 1]);
});

test('nobody is told of a missing source after the file was cancelled', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  await world.service.control('/fault', { path: '*/media', status: 413 });
  const reading = vi.spyOn(localAddresses, 'read').mockResolvedValueOnce(Uint8Array.of(1));
  onTestFinished(() => reading.mockRestore());
  // Applies from the second read on, as the value set for one call is used up first. The slow
  // failure leaves a gap in which the file can be cancelled.
  reading.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    throw new Error('no such file');
  });
  ani.chats.sendFile(chatId, file('a.txt', { body: { uri: 'content://other/1' } }));
  await world.pass(2000);
  // After 2 s the upload has been refused and the next read is still pending. When that read
  // fails, the job is no longer in the map, so its notice is dropped.
  expect(ani.chats.cancelUpload(chatId, files(ani, chatId)[0]!.id)).toBe(true);
  await world.pass(20_000);
  expect(ani.notices).toEqual([]);
});

test('a source that disappears after the upload does not make the sent message fail', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  const read = vi
    .spyOn(localAddresses, 'read')
    .mockResolvedValueOnce(new TextEncoder().encode('secret'))
    .mockRejectedValue(new Error('no such file'));
  onTestFinished(() => read.mockRestore());
  ani.chats.sendFile(chatId, file('a.txt', { body: { uri: 'file:///a.txt' } }));
  await world.pass(5000);
  const [row] = files(ani, chatId);
  // The first read returned the content and the second failed, yet the message counts as sent.
  expect([row!.status, read.mock.calls.length]).toEqual(['sent', 2]);
  const [stored] = (await ani.store.list(chatId)).filter(({ id }) => id === row!.id);
  const kept = await ani.store.getMedia(stored!.media!.id);
  // The source could be read only once, so the sender's own copy must hold the content from that
  // first read.
  expect(new TextDecoder().decode(kept!.bytes)).toBe('secret');
});

test('a device without room for an attachment still gets every message', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  const { store } = budi;
  const keep = store.putMedia;
  // Only storing attachments fails; messages can still be saved. The original method is put back
  // further down, as if room had been made.
  store.putMedia = () => Promise.reject(new Error('disk full'));
  ani.chats.sendFile(chatId, file('a.txt'));
  await world.pass(10_000);
  await during(ani.chats.send(chatId, 'After it'));
  await during(ani.chats.send(chatId, 'And then'));
  budi.open(chatId);
  await world.pass(10_000);
  expect(files(budi, chatId).map(({ text }) => text)).toEqual(['', 'After it', 'And then']);
  // One notice and one download for three messages: the texts that follow do not set off another
  // try at once.
  expect([budi.notices.length, (await people.requests(/GET .*\/media/)).length]).toEqual([1, 1]);
  store.putMedia = keep;
  // After half an hour the attachment is fetched again without any action by the user, and this
  // time it is kept.
  await world.pass(31 * 60_000);
  expect(await store.hasMedia(files(budi, chatId)[0]!.mediaId!)).toBe(true);
});

test.each([
  ['the app ends', true],
  ['every try fails', false],
])('the sender can open an encrypted file that arrived although %s', async (_, isKilled) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await during(ani.chats.send(chatId, 'From now on we know our devices'));
  await world.pass(3000);
  const fault = { method: 'POST', path: `/v1/conversations/${chatId}/messages` };
  // Every lost answer belongs to a post that did arrive. Four of them use up all attempts of one
  // run, while the killed app gets through just one.
  await world.service.control('/fault', { ...fault, lose: true, times: isKilled ? 1 : 4 });
  ani.chats.sendFile(chatId, file('a.txt'), 'Look');
  await world.pass(isKilled ? 700 : 20_000);
  if (isKilled) ani.kill();
  ani.start();
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(30_000);
  for (const device of [ani, budi]) {
    // Leaves out the text that was sent before the file.
    const shown = files(device, chatId).slice(1);
    expect(shown).toMatchObject([{ fileName: 'a.txt', text: 'Look', secure: true }]);
    const kept = await device.store.getMedia(shown[0]!.mediaId!);
    expect(new TextDecoder().decode(kept!.bytes)).toBe('content of a.txt');
  }
  // An entry left here would be sent again at the next start, although the file has arrived.
  expect(await ani.store.getMeta('outbox')).toBeNull();
});

/**
 * The wait of 30 s outlasts the moment of clearing, so the file is uploaded by then but not
 * posted.
 */
const busyServer = { method: 'POST', path: '*/messages', status: 429, retryAfter: 30 };

test.each([
  ['is being uploaded', { path: '*/media', delayMs: 8000 }],
  ['could not be uploaded', { path: '*/media', status: 413 }],
  ['waits to be posted', busyServer],
])('clearing the chat cancels a file that %s, with its row', async (_, fault) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await world.service.control('/fault', fault);
  ani.chats.sendFile(chatId, file('a.txt'));
  await world.pass(4000);
  // The upload ends meanwhile.
  ani.writeMs = 3000;
  // Not awaited yet, so that new.txt is sent while the clearing runs. Only what was there before
  // may be cancelled.
  const clearing = ani.chats.clearLocal(chatId);
  await world.pass(1000);
  ani.chats.sendFile(chatId, file('new.txt'));
  await during(clearing);
  expect(files(ani, chatId)).toMatchObject([{ fileName: 'new.txt' }]);
  expect(released).toContain('a.txt');
  // Longer than the upload delay and the 30 s wait, so a.txt would have reached the other device
  // if anything had kept it alive.
  await world.pass(60_000);
  budi.open(chatId);
  await world.pass(4000);
  for (const device of [ani, budi]) {
    expect(files(device, chatId)).toMatchObject([{ fileName: 'new.txt' }]);
  }
});

test('a file is still sent if its chat could not be cleared', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await world.service.control('/fault', { path: '*/media', delayMs: 5000 });
  ani.chats.sendFile(chatId, file('a.txt'));
  await world.pass(1000);
  ani.fillStore(1000);
  // The full store makes the clearing fail while the upload is still running. The file must keep
  // its job and its source, or it could not be posted afterwards.
  await expect(during(ani.chats.clearLocal(chatId))).rejects.toThrow('full');
  await world.pass(10_000);
  expect(files(ani, chatId)).toMatchObject([{ fileName: 'a.txt', status: 'sent' }]);
});

test('an encrypted file that the server accepts while its chat is cleared stays readable', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  await world.service.control('/fault', { method: 'POST', path: '*/messages', delayMs: 3000 });
  ani.chats.sendFile(chatId, file('a.txt'));
  await world.pass(1500);
  await during(ani.chats.clearLocal(chatId));
  // The post is under way at this point, so the row disappears at first and comes back as sent
  // once the server has accepted the message.
  expect(files(ani, chatId)).toEqual([]);
  await world.pass(10_000);
  const [row] = files(ani, chatId);
  expect(row).toMatchObject({ fileName: 'a.txt', status: 'sent', secure: true });
  const kept = await ani.store.getMedia(row!.mediaId!);
  // The bytes must outlive the clearing: without them the sender would have a row for a file that
  // can't be opened.
  expect(new TextDecoder().decode(kept!.bytes)).toBe('content of a.txt');
  expect([released, await ani.store.getMeta('outbox')]).toEqual([['a.txt'], null]);
});
