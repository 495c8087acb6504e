/*
 * Sends photos, videos, files, a location and voice notes from one browser page, Ani's, and checks
 * what a second page, Budi's, shows, plays and saves. The `pair` fixture seeds the conversation,
 * opens it on both pages, hands them to the test and, after a pass, leaves both chats and checks
 * the object URLs. Four tests run twice, in a plain and in an encrypted chat; the last three use
 * the plain default. Downloads are compared with the bytes that were sent, and the server's own
 * state shows what was stored.
 */
import { writeFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { test as base, expect, NARROW, PHONE } from './support/fixtures';
import {
  attachFiles,
  button,
  chooseAttach,
  describePicture,
  downloadBy,
  makePhoto,
  makeVideo,
  trackObjectUrls,
} from './support/mediaSteps';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { bubble, chatsHeading, composer, openChat } from './support/steps';
import { withinAMoment } from './support/withinAMoment';

const UPLOAD = { method: 'POST', path: '/v1/conversations/*/media*' };
/**
 * Neither a picture nor a video, so it arrives as a plain file. Its name and bytes are compared
 * with the download.
 */
const NOTES = {
  name: 'notes.bin',
  mimeType: 'application/octet-stream',
  buffer: Buffer.from('Secret plans'),
};

interface Fixtures {
  /**
   * An option rather than a fixed value: `test.use` sets it for each group below, and tests
   * outside the groups get false.
   */
  isEncrypted: boolean;
  /** Both have their chat open. At the end both leave it, and no object URL may be left. */
  pair: { ani: Page; budi: Page; look(page: Page, name: string): Promise<void> };
}

const test = base.extend<Fixtures>({
  isEncrypted: [false, { option: true }],
  pair: async ({ server, openApp, isEncrypted }, use) => {
    // Called in a fixture, this triples the time limit of the test that uses it.
    test.slow();
    const [first, second] = await server.seed(ANI, BUDI);
    // Budi's message creates the conversation, and its link is what the gallery's Links tab must
    // show later. It is sent before encryption is switched on.
    const { conversationId } = await server.say(second, first, 'See https://example.org/harbour');
    // The encrypted run doubles as the dark, narrow one, so both looks get screenshots without
    // further runs. `look` puts the theme in the name to keep the two sets apart.
    const looks = isEncrypted
      ? ({ theme: 'dark', viewport: NARROW } as const)
      : { viewport: PHONE };
    // Ani alone gets permissions, since she is the one who records, shares a location and uses the
    // clipboard. The longitude 106.8 is looked for in the location message.
    const [ani, budi] = await Promise.all([
      openApp(ANI, {
        ...looks,
        hasClock: true,
        permissions: ['microphone', 'geolocation', 'clipboard-read', 'clipboard-write'],
        geolocation: { latitude: -6.2, longitude: 106.8 },
      }),
      openApp(BUDI, { ...looks, hasClock: true }),
    ]);
    // Tracking starts before the chats are opened, so that URLs made from then on are counted.
    const checks = await Promise.all([ani, budi].map(trackObjectUrls));
    await Promise.all([openChat(ani, BUDI.name), openChat(budi, ANI.name)]);
    // Both accounts' keys must be published before the chat is switched over. Waiting for the
    // label on both pages keeps a test from sending while one of them still takes the chat for a
    // plain one.
    if (isEncrypted) {
      const client = await server.clientOf(ANI);
      await server.keysPublished(ANI, BUDI);
      await client.get(`PUT /v1/conversations/${conversationId}/e2ee`, { on: true });
      for (const page of [ani, budi]) await expect(button(page, /, Encrypted/)).toBeVisible();
    }
    const look = (page: Page, name: string) =>
      checkScreen(page, `media-${isEncrypted ? 'dark' : 'light'}-${name}`);
    await use({ ani, budi, look });
    // After a failure a page may be anywhere, and the steps below would add a second error to the
    // real one.
    if (test.info().status !== 'passed') return;
    for (const page of [ani, budi]) {
      await button(page, 'Back').click();
      await expect(chatsHeading(page)).toBeVisible();
    }
    // Both checks run, but just the first result, Ani's, is compared. As the sender she must have
    // created at least one URL; with a count of 0 the check for leftovers would prove nothing.
    const [createdBySender] = await Promise.all(checks.map((check) => check()));
    expect(createdBySender).toBeGreaterThan(0);
  },
});

const dialog = (page: Page) => page.getByRole('dialog');
/**
 * Takes the first group in the DOM, so it relies on the list putting its newest message first.
 */
const lastMessage = (page: Page) => page.getByRole('group').first();

async function closeDialog(page: Page) {
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toBeHidden();
}

/** Drags the crop box's lower right corner to the middle of the photo's bottom edge. */
async function cropToLeftHalf(page: Page) {
  await button(page, /^Crop/).click();
  await expect(button(page, /^Done/)).toBeVisible();
  // `boundingBox` gives null for an element that isn't visible, hence the wait for Done before it.
  const { x, y, width, height } = (await dialog(page).locator('img').first().boundingBox())!;
  // Two pixels inside the corner, so that the press lands on the crop box. The y stays the same
  // during the drag, so the height is kept.
  await page.mouse.move(x + width - 2, y + height - 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 - 2, y + height - 2, { steps: 5 });
  await page.mouse.up();
  await button(page, /^Done/).click();
  // Crop can be pressed again once the cut has been applied; going on earlier could send the
  // uncropped photo.
  await expect(button(page, /^Crop/)).toBeEnabled();
}

/** From a file on disk: sending so many bytes to the browser takes very long on a busy machine. */
async function pickLargeVideo(page: Page, megabytes: number) {
  // The path belongs to this test's own output folder, so parallel tests don't overwrite each
  // other's film. The content is zeros, 11 MB being 11,534,336 bytes: it has the size of a film
  // but can't be played.
  const film = test.info().outputPath('film.mp4');
  await writeFile(film, Buffer.alloc(megabytes * 2 ** 20));
  // The wait starts before the click that opens the chooser, or the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await chooseAttach(page, 'Photos & videos');
  await (await chooser).setFiles(film);
}

/** The next playback stays where it starts until its speed is set, so it can't end too early. */
const holdNextPlayback = (page: Page) =>
  page.evaluate(() => {
    // The replacement works once: the first call puts the original `play` back, sets the rate to 0
    // and then plays. At rate 0 the element counts as playing, but its position stands still. It
    // has to be a `function`, because `this` is the media element.
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      HTMLMediaElement.prototype.play = play;
      this.playbackRate = 0;
      return play.call(this);
    };
  });

for (const isEncrypted of [false, true]) {
  test.describe(isEncrypted ? 'in an encrypted chat' : 'in a plain chat', () => {
    test.use({ isEncrypted });

    test('photos are edited and sent, then viewed and saved', async ({ pair, server }) => {
      const { ani, budi, look } = pair;
      const harbour = await makePhoto(ani, 'harbour.jpg', '#e33', '#33e');
      const field = await makePhoto(ani, 'field.png', '#3a3', '#5c5');
      await button(ani, 'Attach').click();
      await look(ani, 'attach');
      await closeDialog(ani);
      // The edits that follow change the first photo, harbour. The second is sent as it is, for
      // comparison.
      await attachFiles(ani, 'Photos & videos', harbour, field);
      await ani.getByRole('textbox', { name: /caption/i }).fill('The harbour');
      // Rotating comes first, so the crop halves the width of the turned photo.
      await button(ani, /^Rotate/).click();
      await cropToLeftHalf(ani);
      await look(ani, 'review');
      await button(dialog(ani), /^Send/).click();

      await expect(button(budi, 'Open image').locator('img')).toHaveCount(2);
      await look(budi, 'photos');
      await button(bubble(budi, 'The harbour'), 'Open image').click();
      await expect(dialog(budi)).toContainText(/1 \/ 2.*The harbour/);
      const edited = await downloadBy(button(budi, /^Save/));
      const seen = await describePicture(budi, edited.buffer);
      // Red above blue shows the rotation. The width is about 200, half of the turned photo's 400,
      // while the height stays 600. The tolerance covers the two-pixel offset of the drag and
      // rounding.
      expect(seen).toMatchObject({ height: 600, top: 'red', bottom: 'blue' });
      expect(Math.abs(seen.width - 200)).toBeLessThan(10);

      await withinAMoment(budi, () => budi.mouse.dblclick(160, 300));
      await expect(dialog(budi)).toContainText('250%');
      await look(budi, 'viewer');
      await button(budi, /^Next/).click();
      await expect(dialog(budi)).toContainText('2 / 2');
      const { buffer } = await downloadBy(button(budi, /^Save/));
      // Compares descriptions of the pictures rather than their bytes, so the photo may have been
      // encoded anew on its way.
      expect(await describePicture(budi, buffer)).toEqual(
        await describePicture(budi, field.buffer),
      );
      const stored = [...server.service.state.media.values()];
      // In a plain chat the server holds the very bytes that Budi saved. In an encrypted one no
      // stored entry may equal them. Entries without bytes count as no match.
      expect(stored.some(({ bytes }) => bytes && buffer.equals(bytes))).toBe(!isEncrypted);
      await closeDialog(budi);
    });

    test('a video, a file and a location arrive and are found in the gallery', async ({ pair }) => {
      const { ani, budi, look } = pair;
      // Encrypted chats take 10 MB, the others 25.
      await pickLargeVideo(ani, 11);
      // 11 MB lies between the two limits, so the same film must be refused in one run and
      // accepted in the other.
      await expect(button(dialog(ani), /^Send/)).toBeEnabled({ enabled: !isEncrypted });
      await closeDialog(ani);
      const clip = await makeVideo(ani, 'waves.mp4');
      await attachFiles(ani, 'Photos & videos', clip);
      await button(dialog(ani), /^Send/).click();
      await button(budi, /^Play video waves/).click();
      const video = budi.locator('video');
      // Opening the video plays it, and the replay can be tested once it has ended.
      await expect(video).toHaveJSProperty('ended', true);
      // `evaluateHandle` would wait for a bare promise, so it is wrapped in an object and returned
      // at once. The listener is thus in place before Play is clicked, and even a very short
      // replay is noticed.
      const replay = await video.evaluateHandle((it) => ({
        started: new Promise((done) => it.addEventListener('play', () => done(true))),
      }));
      await button(dialog(budi), /^Play/).click();
      await replay.evaluate(({ started }) => started);
      expect((await downloadBy(button(budi, /^Save/))).buffer.equals(clip.buffer)).toBe(true);
      await closeDialog(budi);

      await attachFiles(ani, 'Files', NOTES);
      await button(budi, /^Open file notes/).click({ button: 'right' });
      expect(await downloadBy(button(budi, 'Save'))).toEqual({
        name: NOTES.name,
        buffer: NOTES.buffer,
      });

      await chooseAttach(ani, 'Location');
      await button(ani, 'Send').click();
      await expect(lastMessage(budi)).toContainText('106.8');
      await look(ani, 'files-sent');
      await look(budi, 'files');

      // Sent through Files, yet it is shown as a picture and belongs to the gallery's media.
      await attachFiles(ani, 'Files', await makePhoto(ani, 'pier.png', '#e83', '#38e'));
      await button(budi, 'Conversation menu').click();
      await button(budi, 'Media, files, and links').click();
      await expect(button(dialog(budi), /^Play video waves/)).toBeVisible();
      await expect(button(dialog(budi), 'pier.png').locator('img')).toBeAttached();
      await look(budi, 'gallery');
      await budi.getByRole('tab', { name: 'Files' }).click();
      await expect(button(dialog(budi), /^notes.bin/)).toBeVisible();
      await budi.getByRole('tab', { name: 'Links' }).click();
      await expect(button(dialog(budi), /example.org.harbour/)).toBeVisible();
      await budi.getByRole('tab', { name: 'Media' }).click();
      await button(dialog(budi), 'pier.png').click();
      // The viewer counts the video and this picture; notes.bin isn't among them.
      await expect(budi.getByText(/^2 \/ 2/)).toBeVisible();
      await closeDialog(budi);
    });

    test('a voice note is recorded, sought and played', async ({ pair }) => {
      const { ani, budi, look } = pair;
      await button(ani, 'Record a voice message').click();
      // Accepts 0:03 up to 0:59, so a slow machine that looks late still passes.
      await expect(ani.getByRole('timer')).toHaveText(/0:(0[3-9]|[1-5]\d)/);
      await look(ani, 'recording');
      // Leaving during a recording asks first, and Cancel keeps the recording, which is then sent.
      await button(ani, 'Back').click();
      await expect(ani.getByText('Discard the unsent voice recording?')).toBeVisible();
      await button(ani, 'Cancel').click();
      await button(ani, 'Send the voice message').click();
      await expect(composer(ani)).toBeVisible();

      await expect(budi.getByLabel('Not played yet')).toBeVisible();
      const position = budi.getByRole('slider');
      const { width } = (await position.boundingBox())!;
      // Must come before the click on the slider, since that click starts the playback.
      await holdNextPlayback(budi);
      await position.click({ position: { x: width / 3, y: 10 } });
      await button(budi, 'Pause voice message').click();
      // A click at a third of the width should give about 33; 30 leaves some room.
      expect(Number(await position.getAttribute('aria-valuenow'))).toBeGreaterThanOrEqual(30);
      await expect(budi.getByLabel('Not played yet')).toBeHidden();
      // Choosing a speed also ends the hold at rate 0, so the next playback can reach its end.
      await button(budi, 'Playback speed 1x').click();
      await expect(budi.getByText('1.5×')).toBeVisible();
      await look(budi, 'voice');
      await look(ani, 'voice-sent');
      await button(budi, 'Play voice message').click();
      // The position was at least 30, so 0 means that the note has played through and gone back to
      // its start.
      await expect(position).toHaveAttribute('aria-valuenow', '0', { timeout: 30_000 });
      await expect(button(budi, 'Play voice message')).toBeVisible();
    });

    test('an upload is cancelled, and one that is cut goes on', async ({
      pair,
      server,
      pageErrors,
    }) => {
      const { ani, budi, look } = pair;
      pageErrors.allow(/ERR_(EMPTY_RESPONSE|CONNECTION)/);
      // A minute's delay keeps the upload pending long enough to be cancelled.
      await server.fault({ ...UPLOAD, delayMs: 60_000 });
      await attachFiles(ani, 'Files', await makePhoto(ani, 'wrong.png', '#e83', '#38e'));
      await expect(lastMessage(ani)).toContainText('Uploading');
      await look(ani, 'uploading');
      // If it were cancelled on its way, the next upload would get the delay.
      const isUpload = ({ path }: { path: string }) => path.includes('/media?');
      await expect.poll(async () => (await server.requests()).some(isUpload)).toBe(true);
      await button(ani, 'Cancel sending the attachment').first().click();
      await expect(button(ani, 'Open image')).toBeHidden();

      // The browser itself repeats a request that a kept-alive connection dropped.
      await ani.route(/\/media\?/, (route) => route.abort('connectionreset'), { times: 1 });
      // Registered before the file is attached, so the one aborted request can't slip by.
      const cut = ani.waitForEvent('requestfailed', (request) => request.url().includes('/media?'));
      await attachFiles(ani, 'Files', NOTES);
      await cut;
      await expect(button(budi, /^Open file notes/)).toBeVisible({ timeout: 45_000 });
      await expect(lastMessage(ani)).toHaveAccessibleName(/notes.*Read$/);
      // The seeded message and the notes: the cancelled picture never arrived, and the repeated
      // upload made no second message.
      await expect(budi.getByRole('group')).toHaveCount(2);
    });
  });
}

test('a picture that fails offers a retry, and one that cannot be shown opens as a file', async ({
  pair,
  server,
  pageErrors,
}) => {
  const { ani, budi, look } = pair;
  pageErrors.allow(/status of 404/);
  const photo = await makePhoto(ani, 'pier.png', '#e83', '#38e');
  // Fails the download on Budi's page alone; Ani's upload is untouched. Once the routes are
  // removed, the retry reaches the real server.
  await budi.route(/\/v1\/media\//, (route) => route.fulfill({ status: 404, json: {} }));
  await attachFiles(ani, 'Files', photo);
  await expect(button(budi, /^Image didn't load/)).toBeVisible();
  await look(budi, 'retry');
  await budi.unrouteAll();
  await button(budi, /^Image didn't load/).click();
  await expect(button(budi, 'Open image').locator('img')).toBeAttached();

  // Twenty bytes hold the PNG signature and the start of its header but no image data, so no
  // browser can draw it.
  await attachFiles(ani, 'Files', {
    ...photo,
    name: 'cut.png',
    buffer: photo.buffer.subarray(0, 20),
  });
  await expect(button(budi, 'Open cut.png as a file')).toContainText('Picture cannot be shown');
  await expect(button(ani, 'Open cut.png as a file')).toBeEnabled();
  await button(bubble(budi, /^\d/), 'Open image').click();
  await button(budi, /^Next/).click();
  await expect(dialog(budi)).toContainText(/cannot be shown|can't be shown/i);
  await look(budi, 'cannot-show');
  await closeDialog(budi);
  // One entry for each of the two pictures: neither the retry nor the failed display stored
  // anything more.
  expect(server.service.state.media.size).toBe(2);
});

test('a recording that reaches its limit is kept and can be sent', async ({ pair }) => {
  const { ani, budi } = pair;
  await button(ani, 'Record a voice message').click();
  // The recording must be running before the clock jumps, or the jump wouldn't count towards its
  // length.
  await expect(ani.getByRole('timer')).toHaveText(/0:(0[2-9]|[1-5]\d)/);
  await ani.clock.fastForward('05:00');
  await expect(ani.getByRole('timer')).toContainText('kept, not sent');
  await button(ani, 'Send the voice message').click();
  await expect(button(budi, 'Play voice message')).toBeVisible();
});

test('the clipboard’s picture and an over-long text are sent; a huge file is not', async ({
  pair,
}) => {
  const { ani, budi, look } = pair;
  const photo = await makePhoto(ani, 'copied.png', '#e83', '#38e');
  // Arguments of `evaluate` are serialized, so the bytes travel as an array of numbers and become
  // a `Uint8Array` again in the page.
  await ani.evaluate(
    async (bytes) => {
      const picture = new Blob([Uint8Array.from(bytes)], { type: 'image/png' });
      await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
    },
    [...photo.buffer],
  );
  // The chat is left and opened again, now with the picture on the clipboard, before the offer to
  // paste is expected.
  await button(ani, 'Back').click();
  await openChat(ani, BUDI.name);
  await expect(button(ani, 'Paste image from clipboard')).toBeVisible();
  await look(ani, 'clipboard');
  await button(ani, 'Paste image from clipboard').click();
  await button(ani, 'Send').click();
  await expect(button(budi, 'Open image').locator('img')).toBeAttached();
  await expect(button(ani, 'Paste image from clipboard')).toBeHidden();

  // 4,500 characters, long enough for the composer to offer sending them as a file.
  await composer(ani).fill('word '.repeat(900));
  await button(ani, 'Send as file').click();
  await expect(button(budi, /^Open file message.txt/)).toBeVisible();
  await expect(composer(ani)).toHaveValue('');

  // One megabyte above the plain chat's limit.
  await pickLargeVideo(ani, 26);
  await expect(dialog(ani)).toContainText('25 MB');
  await expect(button(dialog(ani), /^Send/)).toBeDisabled();
  await look(ani, 'too-big');
  await closeDialog(ani);
});
