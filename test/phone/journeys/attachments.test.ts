import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { deferred } from '#test/deferred';
import { audio } from '../native/audio';
import { clipboard } from '../native/clipboard';
import { contacts } from '../native/contacts';
import { addFile, contentUriOf, fileSystem } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { secureStore } from '../native/secureStore';
import { type Payload, sharing } from '../native/sharing';
import { video } from '../native/video';
import { createWorld } from '../world';

/** A second press that comes sooner counts as a double tap. */
const DOUBLE_TAP_MS = 500;

const JPEG = Uint8Array.of(0xff, 0xd8, 0xff, 0xd9, 0, 0, 0, 0);
const PNG = '\x89PNG\r\n\x1a\n';
const MP4 = '\0\0\0\x18ftypisom\0\0\0\0isommp42';

async function openChat() {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Hello');
  await ani.press(/^Budi, Hello/);
  const { handle } = world.service;
  const requests: string[] = [];
  world.service.handle = (request) => {
    requests.push(`${request.method} ${request.url}`);
    return handle(request);
  };
  // This is the recording handler, so requests are listed again after a time offline. Those that
  // fail offline are not, because `fail` takes its place.
  const online = world.service.handle;
  return {
    ani,
    downloads: () => requests.filter((line) => /^GET .*\/media\//.test(line)),
    setOffline(isOffline: boolean) {
      // Rejects with a `TypeError`, as `fetch` does without a connection.
      const fail = () => Promise.reject(new TypeError('network request failed'));
      world.service.handle = isOffline ? fail : online;
    },
    async attach(row: string) {
      await ani.press('Attach');
      await ani.press(row);
    },
    share(...payloads: Payload[]) {
      ani.native(sharing).incoming = payloads;
      ani.openLink('quelmor://expo-sharing');
    },
    // Looks for a view whose `text` prop is exactly this, which is how a draft in the message
    // field shows.
    typed: (text: string) =>
      ani.waitFor(() => ani.views().some(({ props }) => props.text === text)),
    sentTypes: () => Array.from(world.service.state.media.values(), ({ mime }) => mime),
    // Waits for the total on the server, not for the number added: after two uploads, the next one
    // needs `uploaded(3)`.
    uploaded: (count: number) => ani.waitFor(() => world.service.state.media.size === count),
    // Compares the whole path, so the argument can be a folder such as `ImagePicker` as well as an
    // ending such as `.m4a`. Folders themselves don't count.
    cachedFiles: (folder: string) =>
      readdirSync(`${ani.storage}/cache`, { recursive: true, withFileTypes: true }).filter(
        (entry) => entry.isFile() && `${entry.parentPath}/${entry.name}`.includes(folder),
      ),
  };
}

test('a photo and a video are reviewed, sent, viewed and saved', async () => {
  const { ani, attach, uploaded, sentTypes } = await openChat();
  const png = Buffer.from(PNG, 'latin1');
  ani
    .native(pickers)
    .gallery.push(
      { uri: addFile(ani, 'cache/ImagePicker/a.png', png), type: 'image', mimeType: 'image/png' },
      { uri: addFile(ani, 'cache/ImagePicker/v.mp4', MP4), type: 'video', mimeType: 'video/mp4' },
    );
  await attach('Photos & videos');
  await ani.type(/caption/i, 'The harbour');
  const caption = await ani.see(/caption/i);
  ani.showKeyboard(300);
  // Something around the field must make room for the keyboard. With a height of 300, more than
  // 250 is enough, so the exact padding is left open.
  await ani.waitFor(() => caption.ancestors.some(({ style }) => Number(style.paddingBottom) > 250));
  // On its side, the window leaves 360 - 200 = 160 above the keyboard. The button to send must
  // still be there when the caption grows to three lines.
  ani.setWindow({ width: 740, height: 360 });
  ani.showKeyboard(200);
  await ani.type(/caption/i, 'The harbour\nat night\nin the rain');
  await ani.see(/^Send/);
  ani.hideKeyboard();
  ani.setWindow({ width: 360, height: 740 });
  await ani.press(/^Rotate/);
  await ani.press(/^Crop/);
  await ani.press(/^Done/);
  await ani.press(/^Video, /);
  await ani.press(/^Send/);
  await uploaded(2);
  // In any order, because the video needs no preparing. JPEG would make transparent parts black.
  expect(sentTypes().sort()).toEqual(['image/webp', 'video/mp4']);
  await ani.seeNo('Sending');

  await ani.press('Open image');
  await ani.press(/^Zoom in/);
  await ani.see(/150%/);
  await ani.press(/^Save/);
  await ani.see('Saved');
  await ani.press(/^Share/);
  await ani.waitFor(() => ani.native(sharing).shared.length === 1);
  // The next item is the video. It must be playing without a press, or there would be nothing to
  // pause.
  await ani.press(/^Next/);
  await ani.press(/^Pause/);
  ani.back();

  await ani.press('Conversation menu');
  await ani.press('Media, files, and links');
  await ani.press('Links');
  await ani.see('No links shared yet.');
});

test('a file is sent, opened, saved and forwarded; an app package is not opened', async () => {
  const { ani, attach, uploaded, cachedFiles } = await openChat();
  // Saving writes it in three pieces.
  const content = randomBytes(2.5 * 2 ** 20);
  for (const name of ['plan.bin', 'game.apk']) {
    ani
      .native(pickers)
      .documents.push({ uri: contentUriOf(addFile(ani, `other/${name}`, content)), name });
    await attach('Files');
    await ani.see(new RegExp(`^You, .*${name}.*Sent$`));
  }
  await ani.press(/^Open file game/);
  await ani.see('App file not opened');
  await ani.press('OK');
  await ani.press(/^Open file plan/);
  // One start in total, for the plan. The app package that was pressed before it must not have
  // added another.
  await ani.waitFor(() => ani.calls('ExpoIntentLauncher.startActivity').length === 1);

  // The folder already has a file of this name, so the saved one must get a number instead of
  // replacing it.
  const taken = addFile(ani, 'docs/plan.bin', 'old');
  ani.native(fileSystem).pickedFolder = taken.replace('plan.bin', '');
  await ani.longPress(/^Open file plan/);
  await ani.press('Save');
  const saved = `${ani.storage}/docs/plan (2).bin`;
  // The file exists before its last piece is written, so its content is compared as well.
  await ani.waitFor(() => existsSync(saved) && readFileSync(saved).equals(content));
  // Once, and not by the call that blocks the app.
  expect(ani.calls('ExponentFileSystem.readSAFDirectoryAsync')).toHaveLength(1);

  await ani.longPress(/^Open file plan/);
  await ani.press('Forward');
  await ani.press('Budi');
  await ani.see(/^You, Forwarded, plan.*Sent$/);
  // The copy that another app has opened goes too, because the user is back from there.
  await ani.waitFor(() => cachedFiles('plan.bin').length === 0);

  // The line break within the base64 text must not keep the image from being read.
  ani.native(clipboard).image = 'data:image/jpeg;base64,/9j/\n2Q==';
  ani.host().emit('ExpoClipboard', 'onClipboardChanged', { contentTypes: ['image'] });
  await ani.press('Paste image from clipboard');
  await ani.press('Send');
  // The two files, the forwarded copy and the pasted image: 2 + 1 + 1.
  await uploaded(4);
});

test('a recording is held in the background, then sent and played', async () => {
  const { ani, cachedFiles } = await openChat();
  await ani.press('Record a voice message');
  await ani.see('Cancel the recording');
  // Leaving the app ends the recording, but must neither send nor discard it.
  ani.setAppState('background');
  await ani.waitFor(() => !ani.native(audio).isRecording);
  ani.setAppState('active');
  await ani.see(/kept, not sent$/);
  await sleep(DOUBLE_TAP_MS);
  await ani.press('Send the voice message');
  await ani.see(/^You, .*Sent$/);

  await ani.press('Play voice message');
  await ani.see(/^Playback speed/);
  const positions = new Set<unknown>();
  // Reads the position about every 20 ms for a second and keeps the distinct values. Four changes
  // a second give about five of them, so 2 to 6 are accepted.
  for (const end = performance.now() + 1000; performance.now() < end; await sleep(20)) {
    positions.add((await ani.see('Voice message position')).props.accessibilityValue);
  }
  expect(positions.size, 'the bars move').toBeGreaterThan(1);
  expect(positions.size, 'about four times a second').toBeLessThan(7);
  await ani.press(/^Playback speed/);
  await ani.press('Pause voice message');
  // Playing leaves one copy in the cache, which has to go when the chat is closed.
  expect(cachedFiles('.m4a')).toHaveLength(1);
  ani.back();
  await ani.waitFor(() => cachedFiles('.m4a').length === 0);

  // Now the recorder fails at the end. The app has to say so, leave no file behind and add no
  // message, so the one sent before remains the only one.
  ani.native(audio).failsToStop = true;
  await ani.press(/^Budi, /);
  await sleep(DOUBLE_TAP_MS);
  await ani.press('Record a voice message');
  await sleep(DOUBLE_TAP_MS);
  await ani.press('Send the voice message');
  await ani.press('OK');
  expect(cachedFiles('.m4a')).toEqual([]);
  expect(ani.names().filter((name) => name.startsWith('You, '))).toHaveLength(1);
});

test('what was recorded and taken offline is sent after a restart', async () => {
  const { ani, attach, uploaded, cachedFiles, setOffline } = await openChat();
  // Offline before anything is recorded or picked, so that no part of it can reach the server
  // ahead of the restart.
  setOffline(true);
  await ani.press('Record a voice message');
  await sleep(DOUBLE_TAP_MS);
  await ani.press('Send the voice message');
  const png = Buffer.from(PNG, 'latin1');
  const uri = addFile(ani, 'cache/ImagePicker/a.png', png);
  ani.native(pickers).gallery.push({ uri, type: 'image', mimeType: 'image/png' });
  await attach('Photos & videos');
  await ani.press('Send');
  const unsent = () => ani.names().filter((name) => /^You, .*Failed to send$/.test(name)).length;
  await ani.waitFor(() => unsent() === 2);

  ani.restart();
  await ani.press(/^Budi, /);
  // The picker's copy must be gone while both messages are still unsent. What is played and shown
  // next can therefore only come from a copy that the app keeps itself.
  await ani.waitFor(() => unsent() === 2 && cachedFiles('ImagePicker').length === 0);
  await ani.press('Play voice message');
  await ani.see('Pause voice message');
  await ani.see('Open image');
  // The recording is still playing at this point, so the upload replaces a message that is in use.
  setOffline(false);
  await uploaded(2);
  await ani.waitFor(() => unsent() === 0);
  // It goes on playing.
  await ani.see('Pause voice message');
});

test('an open video or file is not loaded again when it gets sent', async () => {
  const { ani, attach, uploaded, downloads, setOffline } = await openChat();
  const clip = addFile(ani, 'cache/ImagePicker/v.mp4', MP4);
  ani.native(pickers).gallery.push({ uri: clip, type: 'video', mimeType: 'video/mp4' });
  const plan = contentUriOf(addFile(ani, 'other/a.txt', 'Plan'));
  ani.native(pickers).documents.push({ uri: plan, name: 'a.txt' });
  // Needs the phone to be offline with one message unsent. It opens that message, lets it be sent
  // while it is open, and goes back. The pauses give the app time for a needless load, since there
  // is no event to wait for when nothing happens.
  const openWhileSending = async (name: RegExp, count: number) => {
    await ani.see(/^You, .*Failed to send$/);
    await ani.press(name);
    await sleep(1000);
    setOffline(false);
    await uploaded(count);
    await sleep(1000);
    ani.back();
    await ani.seeNo('Failed to send');
  };
  setOffline(true);
  await attach('Photos & videos');
  await ani.press('Send');
  await openWhileSending(/^Play video/, 1);
  const played = ani.native(video).sources.map(({ uri }) => uri);
  // Each source of the player must be a local file, both before and after the upload.
  expect(played.filter((uri) => !uri.startsWith('file:'))).toEqual([]);
  setOffline(true);
  await attach('Files');
  await openWhileSending(/^Open file/, 2);
  // Covers the video and the file, as requests were recorded whenever the phone was online.
  expect(downloads()).toEqual([]);
});

test('what another app shares goes to the chosen chat, and no copy is left', async () => {
  const { ani, share, typed, uploaded, cachedFiles } = await openChat();
  const file = (name: string, mimeType: string) =>
    ({
      value: contentUriOf(addFile(ani, `other/${name}`, JPEG)),
      shareType: 'file',
      mimeType,
      originalName: name,
    }) as const;

  // The link arrives with nothing to share.
  share();
  await ani.see('Could not share');
  await ani.press('OK');

  // The draft ends in a space, which the line break replaces: "Look: " and the address become two
  // lines without a blank at the end of the first.
  await ani.type('Write a message', 'Look: ');
  share({ value: 'https://example.org', shareType: 'url', mimeType: 'text/plain' });
  await ani.see('Send text to…');
  await ani.press('Budi');
  await typed('Look:\nhttps://example.org');

  // Of the 12 photos only 10 are taken, and no more than those may be copied into the cache.
  share(...Array.from({ length: 12 }, (_, i) => file(`${i}.jpg`, 'image/jpeg')));
  await ani.see('Send 10 photos to…');
  await ani.waitFor(() => cachedFiles('qm-share').length === 10);
  await ani.press('Close the chat choice');
  await ani.waitFor(() => cachedFiles('qm-share').length === 0);

  // Holds the first share in the middle of its copying while a second one arrives. Only the second
  // may then be offered, and the copies of both have to go.
  const copied = deferred();
  ani.native(sharing).copied = copied.promise;
  share(file('large.jpg', 'image/jpeg'));
  await ani.waitFor(() => cachedFiles('large.jpg').length === 1);
  share(file('later.pdf', 'application/pdf'));
  copied.resolve();
  await ani.see('Send 1 file to…');
  await ani.press('Close the chat choice');
  // Shorter than `qm-share` above, so that copies in other folders with "shar" in their path count
  // too.
  await ani.waitFor(() => cachedFiles('shar').length === 0);

  // A mixed share is sent in two steps: the file after a question, then the photo from the screen
  // with the caption. The upload in between shows that the file doesn't wait for the photo.
  share(file('a.jpg', 'image/jpeg'), file('plan.pdf', 'application/pdf'));
  await ani.see('Send 1 photo, 1 file to…');
  await ani.press('Budi');
  await ani.see('Send plan.pdf to Budi?');
  await ani.press('Send');
  await uploaded(1);
  await ani.see(/caption/i);
  await ani.press(/^Send/);
  await uploaded(2);

  // This names a file by its path and not by a content address, so it must be turned down before
  // any chat is offered.
  share({ value: 'file:///data/private.db', shareType: 'file', mimeType: 'application/pdf' });
  await ani.see('Could not share');

  // The library drops a single text file, so only the link that starts the app tells of it.
  ani.native(sharing).incoming = [file('note.txt', 'text/plain')];
  ani.restart({ link: 'quelmor://expo-sharing' });
  await ani.see('Could not share');
});

test('a share waits for the chat list of a new sign-in', async () => {
  const world = createWorld();
  // Held before the sign-up, so the phone has no chat list yet when the share arrives.
  const release = world.holdAnswer('GET /v1/conversations');
  const ani = await world.signUp('Ani');
  ani.native(sharing).incoming = [{ value: 'Hi', shareType: 'text', mimeType: 'text/plain' }];
  ani.openLink('quelmor://expo-sharing');
  await ani.see('Send text to…');
  // A list that is still loading must not be presented as an empty one.
  expect(ani.has('No conversations.')).toBe(false);
  await world.say(await world.addUser('Budi'), ani, 'Hello');
  release();
  await ani.press('Budi');
  await ani.waitFor(() => ani.views().some(({ props }) => props.text === 'Hi'));
});

test('a share into the open chat keeps a held recording and a changed edit', async () => {
  const { ani, share, typed, uploaded } = await openChat();
  async function shareText(value: string) {
    share({ value, shareType: 'text', mimeType: 'text/plain' });
    await ani.see('Send text to…');
    await ani.press('Budi');
    await ani.seeNo('Send text to…');
  }
  await ani.press('Record a voice message');
  await ani.see('Cancel the recording');
  ani.setAppState('background');
  await ani.see(/kept, not sent$/);
  ani.setAppState('active');
  // The text goes into the message field of the same chat, where the held recording has to stay
  // ready to be sent.
  await shareText('At noon');
  await sleep(DOUBLE_TAP_MS);
  await ani.press('Send the voice message');
  await uploaded(1);
  // Sending the recording must not take the shared text with it or clear it.
  await typed('At noon');

  await sleep(DOUBLE_TAP_MS);
  await ani.press('Send');
  await ani.longPress(/^You, At noon.*Sent$/);
  await ani.press('Edit');
  await ani.type('Write a message', 'At one');
  // The text begins like a content address, but has to be treated as text. It arrives while an
  // edit is unsaved.
  await shareText('content: the menu');
  // The edit keeps the field. The shared text waits and appears there only after the edit is
  // saved.
  await typed('At one');
  await ani.press(/^(Send|Save)$/);
  await ani.see(/^You, At one/);
  await typed('content: the menu');
});

test('a photo and a video from the camera, and a contact, are sent', async () => {
  const { ani, attach, uploaded } = await openChat();
  const captures = [
    ['Camera', 'image', JPEG],
    ['Video', 'video', MP4],
  ] as const;
  // One capture at a time: the count `index + 1` waits for its upload before the next begins. The
  // captures carry no `mimeType`, so the app has to manage without it.
  for (const [index, [row, type, content]] of captures.entries()) {
    ani
      .native(pickers)
      .camera.push({ uri: addFile(ani, `cache/ImagePicker/${row}`, content), type });
    await attach(row);
    await ani.see(/caption/i);
    await ani.press(/^Send/);
    await uploaded(index + 1);
  }
  // Once both captures are sent, no note of a pending one may remain in the store.
  expect(ani.native(secureStore).has('qm.camera.pending')).toBe(false);

  ani.native(contacts).picked = { name: 'Citra', phones: ['+628123456789'] };
  await attach('Contact');
  await ani.press('Send');
  await ani.see(/^You, .*Citra.*Sent$/);
});
