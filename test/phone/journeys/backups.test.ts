import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Phone } from '../harness/phone';
import { clipboard } from '../native/clipboard';
import { addFile, contentUriOf, fileSystem } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { sharing } from '../native/sharing';
import { createWorld, type SignedInPhone, type World } from '../world';

const CODE = /^([0-9A-Z]{5}-){4}[0-9A-Z]{5}$/;

async function openChatsPage(phone: Phone) {
  await phone.press('Settings');
  await phone.press(/^Chats & storage/);
}

/** Returns when the phone has the only copy. */
async function receiveOnDevice(world: World, phone: SignedInPhone, text: string) {
  const { accounts, messages } = world.service.state;
  accounts.get(phone.id)!.privacy.storage = 'device';
  const { messageId } = await world.say(await world.addUser('Budi'), phone, text);
  await phone.waitFor(() => !messages.get(messageId)!.keptFor.has(phone.id));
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

  await receiveOnDevice(world, ani, 'Lunch?');
  await ani.press('Make the backup file');
  await ani.see(/^Backup finished. Messages: 1/);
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

test('history moves to a second phone', async () => {
  const world = createWorld();
  const old = await world.signUp('Ani');
  await receiveOnDevice(world, old, 'Lunch?');

  const fresh = await world.startPhone();
  await fresh.type('Phone number', old.phoneNumber);
  await fresh.press('Send code');
  await fresh.type('Verification code', world.service.state.code);
  await fresh.press(/^Budi/);
  await fresh.press('Get it from another device');
  await fresh.press('Ask for history');
  const code = await fresh.waitFor(() => fresh.names().find((name) => CODE.test(name)));
  await old.type('Type the code shown on that device', code);
  await old.press('Send history');
  await old.see(/^Sent: 1 messages/);
  await fresh.see('Restored. Messages: 1, attachments: 0.');
  fresh.back();
  await fresh.see(/^Lunch/);
});

test("a new member is given a group's history", async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.signUp('Budi');
  const group = { kind: 'group', title: 'Club', memberIds: [] };
  const address = `/v1/conversations/${(await ani.request('POST /v1/conversations', group)).id}`;
  await ani.request(`POST ${address}/messages`, { id: 'm1', body: 'Dues are 50' });
  await ani.press(/^Club/);
  await ani.press('Conversation menu');
  await ani.press('Conversation settings');
  await ani.press('New members may be given history');
  await ani.request(`POST ${address}/members`, { userIds: [budi.id] });
  await ani.press('Share history with a new member');
  await ani.press(/^Budi/);
  await ani.press('Share');
  await ani.see(/^Shared: 1 messages/);

  await budi.press(/^Club/);
  await budi.press('Get them');
  await budi.press(/^History from Ani/);
  await budi.see('Dues are 50');
});
