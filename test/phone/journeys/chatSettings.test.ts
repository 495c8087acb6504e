/*
 * Walks through the settings of a chat on the screen and checks the outcome on the other phone, on
 * the clipboard or in the server's state. Groups are created by request, so the tests start at the
 * settings themselves. The order in the first test matters: encryption is refused while Citra is a
 * member, so she is removed and Budi joins by the link before it is tried again.
 */
import { expect, test } from 'vitest';
import type { Phone } from '../harness/phone';
import { clipboard } from '../native/clipboard';
import { createWorld } from '../world';

async function openSettings(phone: Phone) {
  await phone.press('Conversation menu');
  await phone.press('Conversation settings');
}

test('a group is managed, joined by link, encrypted and cleared', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.signUp('Budi');
  const citra = await world.addUser('Citra');
  await ani.request('POST /v1/conversations', {
    kind: 'group',
    title: 'Club',
    memberIds: [citra.id],
  });
  await ani.press('Club');

  await openSettings(ani);
  await ani.press('Rename group');
  await ani.type('Group name', 'Arisan');
  // The new name is typed but not saved when the settings close. They must still offer to save it
  // when opened again, and Budi later finds the group under that name.
  ani.back();
  await openSettings(ani);
  await ani.press('Save changes');
  await ani.press('Add a group photo');
  await ani.press('Turn on');
  // The first press asks for encryption and this one confirms it. Citra was added without a phone
  // and has no keys, so the answer names her and the group stays unencrypted.
  await ani.press(/^Turn on$/);
  await ani.see(/no keys yet: Citra\./);
  await ani.press('OK');
  await ani.press('Members · 2');
  await ani.press('Remove: Citra');
  await ani.press('Remove');
  await ani.press('Add a member');
  await ani.press('Cancel');
  await ani.press('Back');

  await ani.press('Group invite link');
  await ani.press('Create link');
  await ani.see('QR code of the invite link');
  await ani.press('Share');
  await ani.press('Copy link');
  // Copying ends some time after the press, and the link is read from the clipboard below.
  await ani.waitFor(() => ani.native(clipboard).text.includes('/#/join/'));
  ani.back();
  // Swaps everything up to `#/` for the app's own scheme, so that a link ending in `#/join/abc`
  // keeps `join/abc` and opens in the app.
  budi.openLink(ani.native(clipboard).text.replace(/^.*#\//, 'quelmor://'));
  await budi.press('Join group');
  await budi.see(/^Arisan/);

  await openSettings(ani);
  await ani.press('Turn on');
  await ani.press(/^Turn on$/);
  await ani.press("View members' safety numbers");
  await ani.press('View safety number: Budi');
  // Eleven groups of five digits, each followed by a space, and a last one without: 60 digits in
  // all.
  await ani.see(/^(\d{5}\s){11}\d{5}$/);
  // A second request moves the history to the device, and only then can it be cleared there.
  await ani.seeChecked('On this device only');
  await ani.press('Clear conversation…');
  await ani.press('Clear on this device');
  await ani.seeNo('Clear on this device');
});

test('integrations and reports', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Buy coins');
  await ani.press(/^Budi, Buy/);
  await ani.longPress(/^Buy coins/);
  await ani.press('Report');
  await ani.press('Send report');
  // The sheet closes once the report is through, so the server's list is read only after that.
  await ani.seeNo('Send report');
  expect(world.service.state.reports).toHaveLength(1);
  ani.back();

  await ani.request('POST /v1/conversations', {
    kind: 'group',
    title: 'Club',
    memberIds: [budi.id],
  });
  await ani.press('Club');
  await openSettings(ani);
  await ani.press('Developer');
  await ani.press(/^Integrations/);
  await ani.type('Bot name', 'Relay');
  await ani.press('Make a bot');
  await ani.see(/^quelmor-connect login --token /);
  await ani.see('Sending bot');
  // Leaving the page with the login command on it must raise a question first instead of closing
  // at once.
  ani.back();
  await ani.see('Copied it?');
});
