/*
 * These journeys work a simulated phone through its visible labels, then check three places for
 * the outcome: the phone's files, its recorded native calls and the state of the service. Each one
 * builds its own world, so no accounts, chats or files carry over between them. State that an
 * earlier run would have left, such as cached files or stored settings, is planted directly and
 * followed by a restart, because the app has to find it while starting. The two album journeys
 * share a helper that uploads and posts as the other person, which lets them control when a photo
 * exists and when its message arrives.
 */
import { existsSync, linkSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readGps } from '#/media/metadata/locationBlock';
import { addFile, pathOf } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { secureStore } from '../native/secureStore';
import { createWorld } from '../world';

const LOCATED = 'src/media/metadata/vectors/located-MM.jpg';
const CAPTURE = 'cache/ImagePicker/0a1b2c3d-0000-4000-8000-0123456789ab.jpeg';

test('after a kill, leftovers are swept and the photo that the camera took is sent', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Send me a photo');
  await ani.see(/^Budi, Send me/);

  // The message has been seen by now, so its chat exists on the service; destructuring takes the
  // first key of the map.
  const [chatId] = world.service.state.chats.keys();
  const mark = { chatId, userId: ani.id, at: Date.now() };
  // The mark and the files below must be in place before the restart, since together they imitate
  // what a killed process leaves behind.
  ani.native(secureStore).set('qm.camera.pending', JSON.stringify(mark));
  const capture = addFile(ani, CAPTURE, Uint8Array.of(0xff, 0xd8, 0xff, 0xd9));
  const leftover = addFile(ani, 'cache/qm-send-1/photo.jpg', 'private');
  // This file is the control: a sweep that emptied the whole cache directory would pass the other
  // checks and fail on this one.
  const unrelated = addFile(ani, 'cache/updates/app', 'keep');
  const shared = addFile(ani, 'cache/qm-share-1/0/file', 'private');
  // A second name for the same bytes shows what is left of them after the deletion.
  const remains = `${ani.storage}/remains`;
  // A hard link keeps the content alive after the original name is deleted. With a plain deletion,
  // "remains" would still read "private".
  linkSync(pathOf(shared), remains);
  ani.native(secureStore).set('qm-erase', 'overwrite');
  ani.restart();

  await ani.press('Send');
  await ani.waitFor(() => world.service.state.media.size === 1);
  const exists = (uri: string) => existsSync(pathOf(uri));
  // The order is capture, leftover, unrelated. There is no waiting here, so the first two must
  // already be gone once the service holds the photo.
  expect([capture, leftover, unrelated].map(exists)).toEqual([false, false, true]);
  // The shared file may disappear later than the photo is sent, and its bytes may be judged only
  // after that, hence the wait before the read.
  await ani.waitFor(() => !exists(shared));
  // Latin-1 maps each byte to one character, so whatever was written over the text can be read as
  // a string without decoding trouble.
  expect(readFileSync(remains, 'latin1')).not.toBe('private');
  expect(ani.native(secureStore).has('qm.camera.pending')).toBe(false);
});

test('a turned photo keeps its place if the user includes places', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Where were you?');
  // The setting is written straight into the store, not through the settings page, so the restart
  // is what makes the app read it.
  ani.native(secureStore).set('qm-photo-send', '{"compress":false,"location":true}');
  ani.restart();
  await ani.press(/^Budi, Where/);
  // The path of the sample is relative, so the run has to start in the project's root directory.
  const uri = addFile(ani, 'cache/ImagePicker/a.jpg', readFileSync(LOCATED));
  ani.native(pickers).gallery.push({ uri, type: 'image', mimeType: 'image/jpeg' });
  await ani.press('Attach');
  await ani.press('Photos & videos');
  await ani.press(/^Rotate/);
  await ani.press(/^Send/);
  // The service's copy is read next, so the message must have reached "Sent" first; otherwise
  // there might be no media or no bytes yet.
  await ani.see(/^You, .*Sent$/);
  const [photo] = world.service.state.media.values();
  // This asks for a location block that can be read, not for particular coordinates.
  expect(readGps(photo!.bytes!)).toBeDefined();
});

/**
 * Uploading and posting are separate steps so that a journey can learn the media id, and prepare
 * for its download, before the phone hears of the photo.
 */
async function openAlbum() {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const chat = `/v1/conversations/${(await world.say(budi, ani, 'Our holidays')).chatId}`;
  return {
    world,
    ani,
    async upload(n: number): Promise<string> {
      const address = `POST ${chat}/media?name=${n}.jpg`;
      // The last byte makes the files differ from each other. It holds values up to 255; 256 would
      // wrap round to 0 and repeat the first file.
      return (await budi.request(address, Uint8Array.of(0xff, 0xd8, 0xff, n))).id;
    },
    post: (n: number, mediaId: string) =>
      budi.request(`POST ${chat}/messages`, { id: `photo-${n}`, body: '', mediaId }),
  };
}

test('photos that come on screen are cached without listing the cached ones again', async () => {
  const { ani, upload, post } = await openAlbum();
  const CACHE = 'cache/media-cache';
  // These 60 uploads are never posted. Their ids merely name planted cache files, whose content
  // doesn't matter here.
  for (let n = 0; n < 60; n++) addFile(ani, `${CACHE}/${await upload(n)}`, 'sealed');
  ani.restart();
  for (let n = 0; n < 3; n++) await post(n, await upload(n));
  await ani.press(/^Budi, /);
  // 60 planted files and 3 downloaded ones make 63. The three uploads reuse the names and bytes of
  // earlier ones, so the count also relies on every upload getting an id of its own.
  await ani.waitFor(() => readdirSync(`${ani.storage}/${CACHE}`).length === 63);
  const listings = ani
    .calls('ExponentFileSystem.readDirectoryAsync')
    .filter(([uri]) => String(uri).includes(CACHE));
  // The one listing covers the whole run since sign-up, including the restart and the three
  // additions. A listing for each new photo would give more.
  expect(listings).toHaveLength(1);
});

test('a chat that opens at its first unread photo downloads that one before newer ones', async () => {
  const { world, ani, upload, post } = await openAlbum();
  const photos: { path: string; release(): void }[] = [];
  for (let n = 0; n < 9; n++) {
    const mediaId = await upload(n);
    const path = `/v1/media/${mediaId}`;
    // The answer must be held before the message is posted, or the phone could finish a download
    // before the order is looked at.
    photos.push({ path, release: world.holdAnswer(`GET ${path}`) });
    await post(n, mediaId);
  }
  // Gives the indexes of the requested photos in album order, not in the order of the requests: if
  // 8, 2 and 7 were asked for, the result is [2, 7, 8]. The first element is therefore the oldest
  // photo requested so far.
  const requested = async () => {
    const log = (await world.control('/log')) as { path: string }[];
    return photos.flatMap(({ path }, n) => (log.some((one) => one.path === path) ? n : []));
  };
  await ani.press(/^Budi, /);
  // This button shows that the chat did not open at its newest message.
  await ani.see('Scroll to latest message');
  await ani.see(/^Budi, Our holidays/);
  // With every answer held, the requests have to settle at three. More than three at once would
  // make this wait fail.
  await ani.waitFor(async () => (await requested()).length === 3);
  for (const n of await requested()) photos[n]!.release();
  // Further requests prove that the released answers made room for the next downloads.
  await ani.waitFor(async () => (await requested()).length > 3);
  // The smallest index must be 0, 1 or 2, so the downloads did not begin and continue among the
  // newest photos alone.
  expect((await requested())[0]).toBeLessThan(3);
});
