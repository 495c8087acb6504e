/*
 * These journeys walk through the settings and check what each page leaves in the phone's secure
 * store, in its native calls or on the service. A shared helper moves between pages, and a lookup
 * finds the key of the local database, which the journeys about wiping and deleting depend on.
 * That key appears some time after sign-up, so they wait for it before they remove it or block its
 * removal. Where the account must keep its history on the device, that is requested before the
 * first message arrives.
 */
import { expect, test } from 'vitest';
import { clipboard } from '../native/clipboard';
import { secureStore } from '../native/secureStore';
import { sharing } from '../native/sharing';
import { createWorld, type SignedInPhone } from '../world';

/**
 * Works from inside a settings page as well as from the main screens: with a way back to the list
 * it takes that, otherwise it opens the settings first.
 */
async function openPage(phone: SignedInPhone, title: string | RegExp) {
  if (phone.has('Back to Settings')) phone.back();
  else await phone.press('Settings');
  await phone.press(title);
}

/**
 * Gives undefined while there is no such key. Callers use this both to wait for the key and to
 * wait for its disappearance.
 */
const databaseKeyName = (phone: SignedInPhone) =>
  [...phone.native(secureStore).keys()].find((name) => name.startsWith('qm-dbkey-'));

test('every page of the settings opens', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.press('Settings');
  await ani.press(/^Ani, /);
  await ani.press('Name: Ani');
  await ani.type('Name', 'Ani Wijaya');
  await ani.press('Save changes');
  await ani.see('Name: Ani Wijaya');
  await ani.press('Download my data');
  // The wait returns the first value that isn't empty, so it doubles as a way to get the shared
  // file once it exists.
  const { content } = await ani.waitFor(() => ani.native(sharing).shared[0]);
  // The export has to contain the name that was changed a moment ago, not the one from sign-up.
  expect(JSON.parse(content.toString()).account.name).toBe('Ani Wijaya');

  await openPage(ani, 'Chats & storage');
  await ani.see('0 · 0 B');
  await openPage(ani, 'Notifications');
  await ani.press('Sender');
  await ani.waitFor(() => ani.native(secureStore).has('qm-notif-show'));
  await ani.press('Open phone settings');
  await ani.waitFor(() => ani.calls('IntentAndroid.sendIntent').length === 1);
  await openPage(ani, 'Appearance & language');
  await ani.press('Leaf');
  await ani.waitFor(() => ani.native(secureStore).get('qm-wallpaper') === 'leaf');
  await openPage(ani, 'Developer');
  await ani.press('Make a bot token');
  await ani.type('Token name', 'Office');
  await ani.press('Make');
  await ani.see(/^Copy this token now/);
  ani.back();
  await ani.see('Revoke: Office');
  // A tapped notification closes the settings, but the token can't be shown again.
  const { chatId } = await world.say(await world.addUser('Budi'), ani, 'Lunch?');
  await ani.see('Chats, 1 unread');
  world.tapMessageNotification(ani, chatId);
  await ani.see(/^Write a message/);
  await ani.press('Copy');
  await ani.waitFor(() => ani.native(clipboard).text);
  // The token stays on top of the chat that the notification opened, and goes away when the user
  // confirms.
  await ani.press('Done');
  await ani.seeNo('Done');
});

test('a profile photo is requested with the token', async () => {
  const ani = await createWorld().signUp('Ani');
  await ani.request('PUT /v1/me/avatar', Uint8Array.of(0xff, 0xd8, 0xff, 0xd9));
  await openPage(ani, /^Ani, /);
  await ani.press('Enlarge the picture of Ani');
  const { props } = await ani.seeView('RCTImageView');
  // Android reads the headers from this property, and not from those of the source.
  expect(props.headers).toEqual({ Authorization: expect.stringMatching(/^Bearer ./) });
});

test('turning on per-chat keys seals the history that is already stored', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.request('PUT /v1/me/privacy', { storage: 'device' });
  await world.say(await world.addUser('Budi'), ani, 'Earlier');
  await ani.press(/^Budi, Earlier/);
  // The message is shown in the chat before the switch is turned on, and none follows. A chat key
  // that appears afterwards must therefore come from existing history.
  await ani.see(/^Earlier/);
  ani.back();
  await openPage(ani, 'Security');
  await ani.press('Destroy the conversation key');
  await ani.waitFor(() => [...ani.native(secureStore).keys()].some((name) => /^qm-ck-/.test(name)));
});

test('the history can be wiped after the database has lost its key', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.request('PUT /v1/me/privacy', { storage: 'device' });
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Before');
  await ani.see(/^Budi, Before/);
  // Only the key is taken away; the database file stays. After the restart the app has stored
  // history that it can't open.
  ani.native(secureStore).delete(await ani.waitFor(() => databaseKeyName(ani)));
  ani.restart();
  await openPage(ani, 'Chats & storage');
  // The page reports the failure, and the settings remain usable, which the wipe below needs.
  await ani.see('This could not be loaded.');

  await openPage(ani, 'Privacy');
  await ani.press('Delete all history on this device');
  await ani.press('Delete');
  await ani.waitFor(() => String(ani.calls('ToastAndroid.show')).includes('has been deleted'));
  await world.say(budi, ani, 'After');
  // Matches the tab with or without an unread count, as in "Chats, 1 unread", but not the settings
  // entry "Chats & storage".
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, After/);
  // A message that arrives after the wipe can be listed and opened, so the app has working storage
  // or does without the lost one.
  await ani.see(/^After/);
});

test('a wipe that leaves the key behind says so', async () => {
  const ani = await createWorld().signUp('Ani');
  await ani.waitFor(() => databaseKeyName(ani));
  // Replacing the method makes each deletion remove nothing and report false. The key must exist
  // by then, or there would be nothing to leave behind.
  ani.native(secureStore).delete = () => false;
  await openPage(ani, 'Privacy');
  await ani.press('Delete all history on this device');
  await ani.press('Delete');
  await ani.see(/^Not all of the history could be deleted/);
});

test('deleting the account leaves no key, even if the session ends before the answer', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.waitFor(() => databaseKeyName(ani));
  await ani.press('Settings');
  await ani.press(/^Ani, /);
  await ani.press('Delete my account');
  // The confirmation is accepted in lower case and with a space at the end.
  await ani.type('Type DELETE to continue', 'delete ');
  const release = world.holdAnswer('DELETE /v1/me');
  await ani.press('Delete the account for good');
  // The sign-in screen appears while the answer is still held, so the session has ended before the
  // app knows the result.
  await ani.see('Send code');
  release();
  // Removing the key has to go on after the session is over, which is why this waits again after
  // the release.
  await ani.waitFor(() => !databaseKeyName(ani));
  expect(world.service.state.accounts.size).toBe(0);
});
