/*
 * Plays one long story on a single phone: a backup is tried without history, made with one
 * message, saved twice to a folder, shared, cut and read back. The steps lean on each other. The
 * code copied to the clipboard at the start opens the file at the end, and the bytes caught from
 * the share become the damaged file. Folders in the phone's cache are counted on the way, to check
 * what is left on disk.
 */
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Phone } from '../harness/phone';
import { clipboard } from '../native/clipboard';
import { addFile, contentUriOf, fileSystem } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { sharing } from '../native/sharing';
import { createWorld } from '../world';

async function openChatsPage(phone: Phone) {
  await phone.press('Settings');
  await phone.press(/^Chats & storage/);
}

const temporaryFolders = (phone: Phone, purpose: string) =>
  readdirSync(`${phone.storage}/cache`).filter((name) => name.startsWith(`qm-${purpose}-`));

test('a backup is saved, shared and read again', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await openChatsPage(ani);
  await ani.press(/^Create a backup/);
  await ani.press('Copy code');
  await ani.press('I have saved this code');
  await ani.press('Make the backup file');
  await ani.see(/^There is no history on this device/);
  expect(temporaryFolders(ani, 'backup')).toEqual([]);

  const { chatId } = await world.sayOnDevice(await world.addUser('Budi'), ani, 'Lunch?');
  // A restore leaves a chat alone until its sync has ended, which the count shows.
  await ani.see('Chats, 1 unread');
  await ani.press('Make the backup file');
  await ani.see(/^Backup finished. Messages: 1/);
  // A tapped notification closes the settings, but the file isn't saved yet.
  world.tapMessageNotification(ani, chatId);
  await ani.see(/^Write a message/);
  // `docs/old` puts one file into the folder, and cutting `old` off the end of the result leaves
  // the folder itself. The first save must therefore bring the count to 2 and the second to 3. A
  // second save that replaced the first would stay at 2 and the wait would fail.
  ani.native(fileSystem).pickedFolder = addFile(ani, 'docs/old', '').replace(/old$/, '');
  for (const files of [2, 3]) {
    await ani.press('Save to a folder');
    await ani.waitFor(() => readdirSync(`${ani.storage}/docs`).length === files);
    await ani.see('File saved to the folder');
  }
  await ani.press('Share / save');
  const { content } = await ani.waitFor(() => ani.native(sharing).shared[0]);
  ani.back();
  await ani.seeNo('Share / save');
  ani.back();
  await openChatsPage(ani);

  // With its last byte gone, the file must still give up its one message, counted as already
  // present, and also be reported as cut.
  const uri = contentUriOf(addFile(ani, 'docs/cut', content.subarray(0, -1)));
  ani.native(pickers).documents.push({ uri, name: 'cut.qmbackup' });
  await ani.press(/^Restore from a backup/);
  await ani.press('Choose the backup file');
  await ani.see('cut.qmbackup');
  await ani.type('Backup code', ani.native(clipboard).text);
  await ani.press('Restore');
  await ani.see('Already on this device: 1.');
  await ani.see(/^This file is cut short/);
  ani.back();
  await ani.waitFor(() => temporaryFolders(ani, 'restore').length === 0);
  // The app that the file was shared with may still be reading it.
  expect(temporaryFolders(ani, 'backup')).toHaveLength(1);
});
