/** History leaves a device and comes back: as a file, to another device, and to a new member. */
import type { Page } from '@playwright/test';
import { signIn } from '#server/testClient';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { attachFiles, button, downloadBy, type TestFile } from './support/mediaSteps';
import { ANI, BUDI } from './support/people';
import { checkScreen, screenshot } from './support/screens';
import {
  answer,
  closeSheet,
  openPage,
  openSettings,
  press,
  pressClose,
  turnOnEncryption,
} from './support/settingsSteps';
import { bubble, chatRow, openChat, sendText } from './support/steps';

/**
 * Five groups of five characters joined by hyphens, 29 in all. The anchors make it match only an
 * element whose whole text is a code, which is how `shownCode` finds it.
 */
const CODE = /^([0-9A-Z]{5}-){4}[0-9A-Z]{5}$/;
/**
 * With this setting the server stops keeping a message for her once her device has it, which the
 * tests check through `keptFor`.
 */
const DEVICE_ONLY_ANI = { ...ANI, privacy: { storage: 'device' } };
const TRANSFERS = '/v1/history-transfers';
/** The app pauses for seconds after each lost answer. */
const AFTER_RETRIES = { timeout: 60_000 };
const PLAN = {
  name: 'plan.bin',
  mimeType: 'application/octet-stream',
  buffer: Buffer.from('plan'),
};

const shownCode = (page: Page) => page.getByText(CODE).innerText();
const see = (page: Page, text: string | RegExp) => expect(page.getByText(text)).toBeVisible();
const pressInSheet = (page: Page, name: string | RegExp) =>
  button(page.getByRole('dialog'), name).first().click();

/** Backups yield through timers without a delay. Holding those back pauses a job that has started. */
async function pauseJobs(page: Page) {
  // `evaluateHandle` leaves the returned function in the page, because a function can't be passed
  // back to the test as a value. The handle is what lets `resume` call it later.
  const resume = await page.evaluateHandle(() => {
    const { setTimeout: original } = window;
    const held: (() => void)[] = [];
    // Only an explicit delay of 0 is held; other timers, including those with no delay given, run
    // as usual. `push` returns the new length, so the held timers get the ids -1, -2 and so on,
    // which can't be mistaken for the browser's positive ones.
    const holding = (run: () => void, ms?: number) =>
      ms === 0 ? -held.push(run) : original(run, ms);
    Object.assign(window, { setTimeout: holding });
    return () => {
      // Put back before the held callbacks run: a callback that yields again then gets a real
      // timer, where it would otherwise be added to `held` while the loop goes through it.
      window.setTimeout = original;
      for (const run of held) run();
    };
  });
  // To be called before the next `pauseJobs`, which would otherwise take the holding function for
  // the original.
  return () => resume.evaluate((call) => call());
}

/**
 * Cancels a running job and confirms it. Waiting until no dialog is left keeps the next step from
 * pressing something in the closing sheet.
 */
async function stopJob(page: Page, question: string) {
  await pressInSheet(page, 'Cancel');
  await answer(page, question, 'Stop');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

/**
 * Opens the form and returns its code, hyphens included. The file can't be made until the switch
 * confirms that the code was saved, so the disabled button is checked first.
 */
async function startBackup(page: Page) {
  await press(page, /^Create a backup/);
  await expect(button(page, 'Make the backup file')).toBeDisabled();
  await page.getByRole('switch', { name: 'I have saved this code' }).click();
  return shownCode(page);
}

async function chooseBackup(page: Page, file: Omit<TestFile, 'mimeType'>, code: string) {
  await press(page, /^Restore from a backup/);
  // Listening starts before the press and is awaited after it, because the chooser may open before
  // a later listener is in place.
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Choose the backup file');
  await (await chooser).setFiles({ ...file, mimeType: 'application/octet-stream' });
  await see(page, file.name);
  await page.getByLabel('Backup code').fill(code);
}

test('back up, wipe and restore', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(DEVICE_ONLY_ANI, BUDI);
  await server.say(budi, ani, 'Lunch at noon?');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await attachFiles(page, 'Files', PLAN);
  const messages = () => [...server.service.state.messages.values()];
  // The greeting and the file: the upload has reached the server before the reply is sent.
  await expect.poll(() => messages().length).toBe(2);
  await server.say(budi, ani, 'Got the plan');
  await expect(bubble(page, 'Got the plan')).toBeVisible();
  // None of the three messages is kept for her on the server any more, so what is restored later
  // can only come from the backup file or the device.
  await expect
    .poll(() => messages().map(({ keptFor }) => keptFor.has(ani.id)))
    .toEqual([false, false, false]);
  await press(page, /^Back/);

  await openPage(page, /^Chats & storage/);
  await button(page, /^Get it from another device/).scrollIntoViewIfNeeded();
  await checkScreen(page, 'backup-card');
  await startBackup(page);
  await checkScreen(page, 'backup-form');
  // Paused before the press, so that the job halts at its first yield and its progress stays on
  // the page long enough to be checked and stopped.
  let resume = await pauseJobs(page);
  await press(page, 'Make the backup file');
  await see(page, /^Backing up… messages: 3/);
  await screenshot(page, 'backup-making');
  await stopJob(page, 'Stop making the backup?');
  // The stopped job gets its held callbacks back and can end. Without this the next backup would
  // hang at its first yield.
  await resume();

  const code = await startBackup(page);
  await press(page, 'Make the backup file');
  // Three messages are the greeting, the file and the reply; the one attachment is plan.bin, and
  // all belong to one conversation.
  await see(page, 'Backup finished. Messages: 3, attachments: 1, conversations: 1.');
  await checkScreen(page, 'backup-done');
  await pressClose(page);
  // Closing before the file is saved brings up a question. Cancelling it keeps the sheet open, so
  // the finished file can still be saved below.
  await answer(page, 'Close without saving the file?', 'Cancel');
  const file = await expectBriefly(page, 'File saved to the folder', () =>
    downloadBy(button(page, 'Save to a folder')),
  );
  expect(file.name).toMatch(/^quelmor-backup-\d{4}-\d\d-\d\d\.qmbackup$/);
  // The first message must not be readable as plain text in the file.
  expect(file.buffer.includes('Lunch')).toBe(false);
  await closeSheet(page);

  await openPage(page, /^Privacy/);
  await press(page, /^Delete all history on this device/);
  await expectBriefly(page, 'History on this device has been deleted', () =>
    answer(page, 'Delete history', 'Delete'),
  );

  await openPage(page, /^Chats & storage/);
  // Has the 25 characters of a code but not the right ones, and leaves out the hyphens.
  await chooseBackup(page, file, 'A'.repeat(25));
  await press(page, 'Restore');
  await see(page, 'Wrong code, or the file is damaged.');
  await checkScreen(page, 'restore-form');
  // Replaces the wrong code while the chosen file stays. Lower case has to be accepted as well.
  await page.getByLabel('Backup code').fill(code.toLowerCase());
  resume = await pauseJobs(page);
  await press(page, 'Restore');
  // The pause falls after the messages and before the attachment. Stopping here leaves those three
  // messages on the device, which explains the counts of the second run: 0 messages and 1
  // attachment restored, 3 already there.
  await see(page, 'Restoring… messages: 3, attachments: 0');
  await stopJob(page, 'Stop restoring?');
  await resume();

  // Stopping closed the sheet, so the file and the code have to be entered again.
  await chooseBackup(page, file, code);
  await press(page, 'Restore');
  await see(page, 'Restored. Messages: 0, attachments: 1.');
  await see(page, 'Already on this device: 3.');
  await checkScreen(page, 'restore-done');
  await closeSheet(page);
  await page.getByRole('tab', { name: /^Chats/ }).click();
  await openChat(page, 'Budi');
  await expect(bubble(page, 'Lunch at noon?')).toBeVisible();
  await expect(bubble(page, 'plan.bin')).toBeVisible();
});

test('history moves to a new device through lost answers', async ({
  server,
  openApp,
  pageErrors,
}) => {
  // The requests cut on purpose below make the browser log this error.
  pageErrors.allow(/Failed to load resource/);
  const [ani, budi] = await server.seed(DEVICE_ONLY_ANI, BUDI);
  await server.say(budi, ani, 'Lunch at noon?');
  const old = await openApp(ani, { viewport: NARROW, theme: 'dark' });
  await expect(chatRow(old, 'Budi')).toBeVisible();
  const [stored] = server.service.state.messages.values();
  // The old device must have the message, and the server must have dropped its copy, before the
  // new device opens. Otherwise the new one could get it without a transfer.
  await expect.poll(() => stored!.keptFor.has(ani.id)).toBe(false);

  const fresh = await openApp(ani, { viewport: WIDE });
  await press(fresh, /^Budi/);
  await press(fresh, 'Get it from another device');
  await press(fresh, 'Ask for history');
  await see(fresh, /^Waiting for your old device/);
  await checkScreen(fresh, 'transfer-code');
  // A locator looks the field up again at each use, so it also serves for the second code.
  const codeField = old.getByLabel('Type the code shown on that device');
  await codeField.fill(await shownCode(fresh));
  await checkScreen(old, 'transfer-offer');

  // Holds the first upload for 100 seconds, which leaves time to stop the transfer while it is
  // under way.
  await server.fault({ method: 'PUT', path: `${TRANSFERS}/*/parts/0`, delayMs: 100_000 });
  await press(old, 'Send history');
  await see(old, /^Sending… 1 message,/);
  await see(fresh, /^Your old device is sending/);
  // If it were stopped before the upload began, the next upload would get the delay.
  const isUpload = ({ path }: { path: string }) => path.endsWith('/parts/0');
  await expect.poll(async () => (await server.requests()).some(isUpload)).toBe(true);
  await stopJob(old, 'Stop sending the history?');

  await press(fresh, 'Ask again');
  // Asking again starts a second transfer, so the code is read from the new device once more.
  await codeField.fill(await shownCode(fresh));
  // Twice each, because the browser silently repeats a request whose reused connection was cut.
  const lost = { lose: true, times: 2 };
  // Answers are lost at three points: sending the part, announcing that it is ready, and fetching
  // it. Once each fault is used up the next attempt gets through, so both devices have to retry to
  // finish.
  await server.fault({ ...lost, method: 'PUT', path: `${TRANSFERS}/*/parts/0` });
  await server.fault({ ...lost, method: 'POST', path: `${TRANSFERS}/*/ready` });
  await server.fault({ ...lost, method: 'GET', path: `${TRANSFERS}/*/parts/0` });
  await press(old, 'Send history');
  await expect(old.getByText(/^Sent: 1 message,/)).toBeVisible(AFTER_RETRIES);
  await expect(fresh.getByText('Restored. Messages: 1, attachments: 0.')).toBeVisible(
    AFTER_RETRIES,
  );
  await closeSheet(fresh);
  await expect(bubble(fresh, 'Lunch at noon?')).toBeVisible();
  const states = () =>
    [...server.service.state.history.transfers.values()].map(({ state }) => state);
  // The transfers in the order they were made: the one stopped halfway, then the one that got
  // through.
  await expect.poll(states).toEqual(['cancelled', 'done']);
});

test('a third device is told of a transfer, and a stranger is signed out', async ({
  server,
  openApp,
}) => {
  const [ani] = await server.seed(ANI);
  const page = await openApp(ani, { viewport: NARROW, language: 'id' });
  const device = (id: string) => signIn(server.service, { phone: ANI.phone, device: id });
  // Both are clients without a page, signed in to the same account as the open app, which plays
  // the device that looks on.
  const [asker, sender] = [await device('stranger'), await device('old')];
  await asker.get(`POST ${TRANSFERS}`);
  await expect(page.getByRole('dialog').getByRole('textbox')).toBeVisible();
  await checkScreen(page, 'transfer-offer-id');
  // Denies the request, then confirms in the alert that the asking device is to be signed out.
  await pressInSheet(page, /bukan saya/i);
  await button(page.getByRole('alert'), /keluarkan/i).click();
  await see(page, /ditolak dan/);
  // The refusal has ended the asker's session, so its next request is answered with 401.
  expect((await asker.ask(`GET ${TRANSFERS}`)).status).toBe(401);
  await pressInSheet(page, 'Tutup');

  // Now a whole transfer runs between two other devices: taken, one part sent, marked ready and
  // finished. The page has no share in it and must still report it.
  const third = await device('new');
  const { id } = await third.get(`POST ${TRANSFERS}`);
  await sender.get(`POST ${TRANSFERS}/${id}/take`);
  await sender.get(`PUT ${TRANSFERS}/${id}/parts/0`, Uint8Array.of(1));
  await sender.get(`POST ${TRANSFERS}/${id}/ready`, { parts: 1 });
  await third.get(`DELETE ${TRANSFERS}/${id}?done=1`);
  await expect(page.getByRole('alert').filter({ hasText: /baru saja dikirim/ })).toBeVisible();
});

test('a later member of an encrypted group is handed its history', async ({ server, openApp }) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const ani = await openApp(ANI);
  const newcomer = await openApp(BUDI, { viewport: NARROW, theme: 'dark' });
  const admin = await server.clientOf(ANI);
  // The group starts without the newcomer, so the message sent below comes before she joins and
  // reaches her only if it is shared.
  const group = { kind: 'group', title: 'Club', memberIds: [] };
  const { id } = await admin.get('POST /v1/conversations', group);
  await press(ani, /^Club/);
  await turnOnEncryption(ani);
  const allow = ani.getByRole('switch', { name: 'New members may be given history' });
  await allow.click();
  await expect(allow).toBeChecked();
  await checkScreen(ani, 'group-history-switch');
  await closeSheet(ani);
  await sendText(ani, 'The key is under the mat');
  const messages = () => [...server.service.state.messages.values()];
  // Waits until the server has the message in sealed form; only then may the new member be added,
  // or it wouldn't be earlier history.
  await expect.poll(() => messages().some(({ sealed }) => sealed)).toBe(true);
  // The newcomer's app was opened early for this: its keys have to be on the server before it
  // joins an encrypted group.
  await server.keysPublished(BUDI);
  await admin.get(`POST /v1/conversations/${id}/members`, { userIds: [budi.id] });

  await openSettings(ani);
  await press(ani, 'Share history with a new member');
  await expect(button(ani.getByRole('dialog', { name: 'Share history' }), /^Budi/)).toBeVisible();
  await checkScreen(ani, 'group-history-members');
  await press(ani, /^Budi/);
  // 25 is the preselected number and acts as an upper limit: the group has one message, so one is
  // shared.
  await expect(ani.getByRole('radio', { name: '25 messages' })).toBeChecked();
  await checkScreen(ani, 'group-history-count');
  await press(ani, 'Share');
  await see(ani, /^Shared: 1 message\./);

  await press(newcomer, /^Club/);
  await see(newcomer, 'Ani shared 1 message from before you joined.');
  await checkScreen(newcomer, 'group-history-offer');
  await press(newcomer, 'Get them');
  // The offer gives way to a bar that opens the fetched history.
  await expect(button(newcomer, 'Get them')).toHaveCount(0);
  await expect(button(newcomer, /^History from Ani/)).toBeEnabled();
  await checkScreen(newcomer, 'group-history-bar');
  // After a reload the history must still be there, which shows that it was stored and not just
  // held in memory.
  await newcomer.reload();
  await press(newcomer, /^Club/);
  await press(newcomer, /^History from Ani/);
  await see(newcomer, 'The key is under the mat');
  await checkScreen(newcomer, 'group-history-block');
  await press(newcomer, 'Delete this history');
  await answer(newcomer, /cannot be fetched again/, 'Delete this history');
  // Deleting removes the bar too, and the offer was already used up.
  await expect(button(newcomer, /^History from Ani/)).toHaveCount(0);
});
