/*
 * Checks that the app lock hides content and holds back actions until the PIN or the phone's own
 * check opens the app. The helpers build on each other: turnLockOn chooses a PIN through
 * chooseNew, which types it twice with enter, and leaveAndReturn then brings up the lock. Visible
 * things are read with see, has and names, while hasMounted also finds what is rendered behind the
 * lock. Several tests hold back a server answer, lock the phone and release the answer, to show
 * that its result waits.
 */
import { existsSync, readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { audio } from '../native/audio';
import { calls } from '../native/calls';
import { addFile, contentUriOf } from '../native/fileSystem';
import { localAuthentication } from '../native/localAuthentication';
import { pickers } from '../native/pickers';
import { system } from '../native/reactNative';
import { secureStore } from '../native/secureStore';
import { sharing } from '../native/sharing';
import { INSTALLER, publishUpdate } from '../publishedUpdate';
import { createWorld, type SignedInPhone } from '../world';

const PIN = '192837';
/**
 * Names that may be visible while locked. A single digit is a key of the PIN pad. A chat text with
 * PIN or digit in it would match too, so the texts used in these tests must avoid such words.
 */
const LOCK_SCREEN = /PIN|^Quelmor( is locked)?$|^\d$|digit|fingerprint/;

/**
 * Starts only on an empty pad, so that no digit is added to an earlier entry. The last wait ends
 * once the sixth digit has been taken, whether the PIN was right or wrong.
 */
async function enter(phone: SignedInPhone, pin: string) {
  await phone.see('0 of 6 digits entered');
  for (const digit of pin) await phone.press(digit);
  await phone.seeNo('5 of 6 digits entered');
}

/**
 * The title changes between the two entries, and waiting for it keeps the second PIN from being
 * typed into the first step. It returns once the repeated PIN was accepted.
 */
async function chooseNew(phone: SignedInPhone, pin: string) {
  await phone.see('Create a PIN');
  await enter(phone, pin);
  await phone.see('Enter it again');
  await enter(phone, pin);
  await phone.seeNo('Enter it again');
}

/** Ends on the security page. The fingerprint is refused, so the PIN is the only way in. */
async function turnLockOn(phone: SignedInPhone, timeout = 'As soon as it is left') {
  phone.native(localAuthentication).passes = false;
  await phone.press('Settings');
  await phone.press('Security');
  await phone.press(timeout);
  await chooseNew(phone, PIN);
  await phone.see('Change PIN');
}

/**
 * Works only if the lock is set to close as soon as the app is left. With a longer time the app
 * would return without asking for the PIN, and the last wait would fail.
 */
async function leaveAndReturn(phone: SignedInPhone) {
  phone.setAppState('background');
  phone.setAppState('active');
  await phone.see('Enter your PIN');
}

/**
 * An empty list means that nothing but the lock screen can be seen. What is left in the list shows
 * in the failure message.
 */
const besidesLockScreen = (phone: SignedInPhone) =>
  phone.names().filter((name) => !LOCK_SCREEN.test(name));

test('while locked, no chat, sheet or dialog can be seen, and nothing is marked as read', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const { chatId } = await world.say(budi, ani, 'The key is under the mat');
  await turnLockOn(ani);
  expect(ani.calls('ExpoScreenCapture.preventScreenCapture')).not.toEqual([]);

  ani.back();
  await ani.press('Sign out');
  await ani.see('Sign out?');
  await leaveAndReturn(ani);
  expect(besidesLockScreen(ani)).toEqual([]);
  await enter(ani, PIN);
  // A question that was asked before the lock no longer counts.
  await ani.see('Sign out?');
  await ani.press('Sign out');

  // The chats still open, so the press on the old question did not sign Ani out.
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, /);
  await ani.longPress(/^The key is/);
  await ani.see(/^Copy/);
  await leaveAndReturn(ani);
  await world.say(budi, ani, 'Did you find it?');
  // The message reaches the phone, in the chat that is open behind the lock.
  await ani.waitFor(() => ani.hasMounted(/^Did you find it/));
  expect(besidesLockScreen(ani)).toEqual([]);
  // The app was left twice so far, and each return to the lock starts one device check by itself.
  // Both are refused here.
  await ani.waitFor(() => ani.calls('ExpoLocalAuthentication.authenticateAsync').length === 2);
  const chat = world.service.state.chats.get(chatId)!;
  // Compares the last message Ani has read with the last one in the chat. It reads the server's
  // state anew at each call, so the same function serves for false now and for true after
  // unlocking.
  const hasRead = () => chat.members.get(ani.id)!.lastReadSeq === chat.messages.at(-1)!.seq;
  expect(hasRead()).toBe(false);

  ani.native(localAuthentication).passes = true;
  await ani.press('Unlock with fingerprint or face');
  await ani.see(/^Copy/);
  await ani.waitFor(hasRead);
});

test('chats and sheets are hidden as soon as the app is left, but stay open', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'The key is under the mat');
  // With a minute to spare the app doesn't lock at once, which separates hiding the content from
  // locking it.
  await turnLockOn(ani, 'After 1 minute');
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, /);
  await ani.longPress(/^The key is/);
  // The tag identifies the mounted view. Finding the same tag after the return proves that the
  // sheet stayed open and wasn't built again.
  const { tag } = await ani.see(/^Copy/);
  ani.setAppState('background');
  await ani.waitFor(() => ani.names().length === 0);
  ani.setAppState('active');
  expect((await ani.see(/^Copy/)).tag).toBe(tag);

  ani.back();
  ani.setAppState('background');
  // The activity is replaced while the app is away. That must not count as a fresh start, which
  // would ask for the PIN before the minute is over.
  ani.recreateActivity();
  ani.setAppState('active');
  await ani.see(/^Budi, The key is/);
  expect(ani.has('Enter your PIN')).toBe(false);
});

test('the question for a permission neither locks nor hides the app', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Call me');
  await turnLockOn(ani);
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, /);
  await ani.press('Record a voice message');
  // Recording begins once the permission was given. This lock closes at the slightest leaving, so
  // a chat that is still visible shows that the question didn't count as one.
  await ani.waitFor(() => ani.native(audio).isRecording);
  await ani.see(/^Call me/);
});

test('a file preview and a call stay behind the lock, and come back after it', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Send it over');
  await turnLockOn(ani);
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, /);
  // The file lies outside the app's own folders and is handed over as a content URI, the way
  // Android apps pass files to each other.
  const uri = contentUriOf(addFile(ani, 'other/plan.txt', 'Meet at noon'));
  ani.native(pickers).documents.push({ uri, name: 'plan.txt' });
  await ani.press('Attach');
  await ani.press('Files');
  // Choosing the file takes Ani out of the app, so the PIN comes first and the file is sent
  // afterwards.
  await enter(ani, PIN);
  await ani.see(/^You, .*plan.txt.*Sent$/);
  await ani.press(/^Open file plan.txt/);
  await ani.see(/Meet at noon/);
  await leaveAndReturn(ani);
  expect(besidesLockScreen(ani)).toEqual([]);

  await world.ring(budi, ani, 'voice');
  await ani.waitFor(() => ani.hasMounted('Answer call'));
  expect(besidesLockScreen(ani)).toEqual([]);
  await enter(ani, PIN);
  await ani.see('Answer call');
  // The ringing call lies on top after unlocking, so the text of the preview is not visible yet.
  expect(ani.has(/Meet at noon/)).toBe(false);
});

test('the floating window of a call shows neither the lock screen nor the end of the sign-in', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Free?');
  await turnLockOn(ani);
  await world.ring(budi, ani, 'video');
  await ani.press('Answer call');
  // The floating window is entered by the system when the app is left, so the app must have asked
  // for that before the test leaves it.
  await ani.waitFor(() => ani.native(calls).autoEnters);
  // Set before the app goes to the background, so that the change of state is already seen as a
  // move into the floating window.
  ani.native(calls).isInPip = true;
  ani.setAppState('background');
  await world.endSignIn(ani);
  // Joining the names into one string makes this true only if Call ended is the single visible
  // name, with no lock screen and no sign-in page beside it.
  await ani.waitFor(() => `${ani.names()}` === 'Call ended');
  ani.native(calls).isInPip = false;
  ani.setAppState('active');
  // Back at full size the lock comes first, and the sign-in page only after the PIN.
  await enter(ani, PIN);
  await ani.see('Phone number');
});

test('what is typed in a sheet survives the lock and a call, but not the sheet', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Lunch?');
  await ani.request('POST /v1/spaces', { type: 'notes', title: 'Office' });
  await turnLockOn(ani);
  await ani.press('Spaces');
  await ani.press(/^Office/);
  await ani.press('Space menu');
  await ani.press('Manage modules');
  await ani.press(/^Daily sales/);
  // Reads the text that is in the field now. It is read before typing, so that the last check can
  // compare with the name the module came with.
  const name = async () => (await ani.see('Module name')).props.text;
  const givenName = await name();
  await ani.type('Module name', 'Kiosk');
  await leaveAndReturn(ani);
  await enter(ani, PIN);
  expect(await name()).toBe('Kiosk');

  await world.ring(budi, ani, 'voice');
  await ani.press('Decline call');
  expect(await name()).toBe('Kiosk');
  // Going back with a changed name asks first. After Discard the sheet must open with the given
  // name, not with the typed one.
  ani.back();
  await ani.press('Discard');
  await ani.press(/^Daily sales/);
  expect(await name()).toBe(givenName);
});

test('what was typed, and the photo picked in another app, wait behind the lock', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'How was it?');
  await turnLockOn(ani);
  await ani.press(/^Chats(,|$)/);
  await ani.press(/^Budi, /);
  // This draft is written before the photo is picked and checked at the very end: sending the
  // photo must neither send nor clear it.
  await ani.type(/^Write a message/, 'Wonderful');
  const uri = addFile(ani, 'cache/ImagePicker/a.jpg', Uint8Array.of(0xff, 0xd8, 0xff, 0xd9));
  ani.native(pickers).gallery.push({ uri, type: 'image', mimeType: 'image/jpeg' });
  await ani.press('Attach');
  // The gallery is another app, so opening it counts as leaving.
  await ani.press('Photos & videos');
  await enter(ani, PIN);
  await ani.type(/caption/i, 'The harbour');
  await leaveAndReturn(ani);
  await enter(ani, PIN);
  expect((await ani.see(/caption/i)).props.text).toBe('The harbour');
  await ani.press(/^Send/);
  await ani.see(/^You, .*The harbour.*Sent$/);
  expect((await ani.see(/^Write a message/)).props.text).toBe('Wonderful');
});

test('an export that arrives while the app is locked is offered only after unlocking', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await turnLockOn(ani);
  ani.back();
  await ani.press(/^Ani, /);
  // Held before the button is pressed, so the answer can't arrive before the lock is up.
  const release = world.holdAnswer('GET /v1/me/export');
  await ani.press('Download my data');
  await leaveAndReturn(ani);
  release();
  // A wrong PIN must not let the waiting export out. Its error message also proves that the entry
  // was handled before the list is checked.
  await enter(ani, '000001');
  await ani.see(/^Wrong PIN/);
  expect(ani.native(sharing).shared).toEqual([]);
  await enter(ani, PIN);
  await ani.waitFor(() => ani.native(sharing).shared.length === 1);
});

test('an update that is ready while the app is locked waits for the user', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await turnLockOn(ani);
  ani.back();
  await ani.press('About & updates');
  publishUpdate(world);
  const release = world.holdAnswer('GET /downloads/quelmor-android-2.apk');
  await ani.press('Check for updates');
  await ani.press('Download and install');
  await leaveAndReturn(ani);
  release();
  // The complete download has to be there before the installer calls are checked. Without this
  // wait the list could be empty just because the file was still on its way.
  await ani.waitFor(() => existsSync(`${ani.storage}/cache/updates/quelmor-2.apk`));
  await enter(ani, '000001');
  await ani.see(/^Wrong PIN/);
  expect(ani.calls(INSTALLER)).toEqual([]);
  await enter(ani, PIN);
  // Unlocking alone doesn't start the installer, because the user has to press Install first.
  await ani.press('Install');
  await ani.waitFor(() => ani.calls(INSTALLER).length === 1);
});

test('a toast waits behind the lock', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await turnLockOn(ani);
  ani.back();
  await ani.press(/^Ani, /);
  await ani.press('Name: Ani');
  await ani.type('Name', 'Ani Wijaya');
  const release = world.holdAnswer('PATCH /v1/me');
  await ani.press('Save changes');
  await leaveAndReturn(ani);
  release();
  // The new name behind the lock shows that the save is done, so its toast is due by now and the
  // empty list means that it was held back.
  await ani.waitFor(() => ani.hasMounted('Name: Ani Wijaya'));
  const { toasts } = ani.native(system);
  expect(toasts).toEqual([]);
  await enter(ani, PIN);
  await ani.waitFor(() => toasts.length === 1);
});

test('an export that waits behind the lock is dropped when the sign-in ends', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await turnLockOn(ani);
  ani.back();
  await ani.press(/^Ani, /);
  const release = world.holdAnswer('GET /v1/me/export');
  await ani.press('Download my data');
  await leaveAndReturn(ani);
  release();
  // The list of file names is turned into one string, so any name containing qm-export ends the
  // wait. From here on the export exists and waits for the unlock.
  await ani.waitFor(() => String(readdirSync(`${ani.storage}/cache`)).includes('qm-export'));
  await world.endSignIn(ani);
  await ani.waitFor(() => ani.hasMounted('Sign in to Quelmor'));
  await enter(ani, PIN);
  // Somebody else now uses the phone, and the data that Ani asked for must not be offered to her.
  await world.signUpOn(ani, 'Citra');
  expect(ani.native(sharing).shared).toEqual([]);
});

test('with an unreadable setting only the screen lock opens the app', async () => {
  const ani = await createWorld().signUp('Ani');
  const entries = ani.native(secureStore);
  // Bound to the store, because the method is called on its own below. Only the lock setting fails
  // to read, and the other entries still come from the store.
  const read = entries.get.bind(entries);
  entries.get = (name) => {
    if (name === 'qm-applock') throw new Error('keystore failed');
    return read(name);
  };
  ani.native(localAuthentication).passes = false;
  // The replaced read takes effect when the app starts again. As the setting can't be read, the
  // app must treat itself as locked and not as having no lock.
  ani.restart();
  await ani.see('Unlock');
  await ani.waitFor(() => ani.calls('ExpoLocalAuthentication.authenticateAsync').length === 1);
  expect(ani.has('Contacts')).toBe(false);
  ani.native(localAuthentication).passes = true;
  await ani.press('Unlock');
  await ani.see('Contacts');
});

test('wrong PINs start a wait that survives a restart, and the screen lock replaces the PIN', async () => {
  const ani = await createWorld().signUp('Ani');
  await turnLockOn(ani);
  await leaveAndReturn(ani);
  // Five tries are allowed. The first four wrong ones count down from 4 to 1, and the fifth starts
  // the wait.
  for (const left of [4, 3, 2, 1]) {
    await enter(ani, '000001');
    await ani.see(`Wrong PIN. Tries left before you have to wait: ${left}.`);
  }
  await enter(ani, '000001');
  await ani.see(/^Too many tries. Try again in 0:\d\d/);
  // Kept as text, so the comparison after the restart shows that neither the count nor the time of
  // the wait was written anew.
  const record = ani.native(secureStore).get('qm-applock-pin');

  ani.restart();
  await ani.see(/^Too many tries/);
  expect(ani.native(secureStore).get('qm-applock-pin')).toBe(record);
  expect((await ani.see('1', { role: 'button' })).props.accessibilityState).toMatchObject({
    disabled: true,
  });
  // One check came with the return to the app and one with the restart. The wait blocks the digits
  // but not the phone's own check.
  await ani.waitFor(() => ani.calls('ExpoLocalAuthentication.authenticateAsync').length === 2);

  // Leaving while the new PIN is chosen needs the device check again.
  ani.native(localAuthentication).passes = true;
  await ani.press('Forgot your PIN?');
  await ani.see('Create a new PIN to open Quelmor.');
  await leaveAndReturn(ani);
  await ani.press('Forgot your PIN?');
  await ani.see('Create a PIN');
  await enter(ani, '123456');
  // The refused PIN leaves the page at its first step, which is where chooseNew begins.
  await ani.see('That PIN is too easy to guess.');
  await chooseNew(ani, '564738');
  await ani.see('Contacts');
});

test('turning the lock off needs the PIN, and signing out removes it after the session', async () => {
  const ani = await createWorld().signUp('Ani');
  const entries = ani.native(secureStore);
  await turnLockOn(ani);
  // Choosing Off asks for the PIN before anything changes. Otherwise anyone holding the open phone
  // could remove the lock.
  await ani.press('Off');
  await ani.see('Current PIN');
  await enter(ani, PIN);
  await ani.seeNo('Change PIN');
  expect(entries.has('qm-applock-pin')).toBe(false);

  await ani.press('After 1 minute');
  await chooseNew(ani, PIN);
  // The time is stored in seconds, so one minute is 60.
  expect(entries.get('qm-applock')).toBe('60');
  ani.back();
  await ani.press('Sign out');
  await ani.see('Sign out?');
  const deletions = () =>
    ani.calls('ExpoSecureStore.deleteValueWithKeyAsync').map(([name]) => name);
  // The phone has deleted entries before, among them those of the lock that was just turned off.
  // Only deletions after this count belong to the sign-out.
  const before = deletions().length;
  await ani.press('Sign out');
  await ani.waitFor(() => !entries.has('qm-applock-pin'));
  const order = deletions().slice(before);
  // Takes the names deleted before the lock setting, and the session must be one of them. In the
  // other order, an app stopped halfway could start signed in and without a lock.
  expect(order.slice(0, order.indexOf('qm-applock'))).toContain('qm-session');
});

test('the lock can be turned on once the phone has a screen lock', async () => {
  const ani = await createWorld().signUp('Ani');
  const phoneLock = ani.native(localAuthentication);
  phoneLock.isEnrolled = false;
  await ani.press('Settings');
  await ani.press('Security');
  await ani.see(/^This phone has no screen lock yet/);
  // A screen lock is set up outside the app, so it changes while the app is away, and the security
  // page must look again on the return.
  ani.setAppState('background');
  phoneLock.isEnrolled = true;
  ani.setAppState('active');
  await ani.press('As soon as it is left');
  await ani.see('Create a PIN');
});

test('a lost or blocked PIN is replaced only after the screen lock of the phone', async () => {
  const ani = await createWorld().signUp('Ani');
  const entries = ani.native(secureStore);
  const phoneLock = ani.native(localAuthentication);
  await turnLockOn(ani);
  await ani.press('Change PIN');
  await enter(ani, PIN);
  await chooseNew(ani, '564738');
  await leaveAndReturn(ani);
  await enter(ani, '564738');
  await ani.see('Change PIN');

  const record = JSON.parse(entries.get('qm-applock-pin')!);
  // Ten failures are written into the record directly, which saves typing them and sitting out the
  // waits between them. The other fields are kept, so the record still belongs to the same PIN.
  entries.set('qm-applock-pin', JSON.stringify({ ...record, fails: 10 }));
  await leaveAndReturn(ani);
  await ani.see(/^PIN blocked/);
  expect(ani.has('Unlock with fingerprint or face')).toBe(false);

  // The setting still says that the lock is on, but the PIN is gone and the phone has no screen
  // lock. With neither way to check the user, the app must stay closed.
  entries.delete('qm-applock-pin');
  phoneLock.isEnrolled = false;
  ani.restart();
  await ani.see(/^Could not continue/);
  Object.assign(phoneLock, { isEnrolled: true, passes: true });
  await ani.press('Unlock');
  // After the phone's own check the user may drop the lock without a PIN, which also removes the
  // setting.
  await ani.press('Turn off the app lock');
  await ani.see('Contacts');
  expect(entries.has('qm-applock')).toBe(false);
});

test('an unlock prompt that Android never answers neither opens the app nor blocks later prompts', async () => {
  const ani = await createWorld().signUp('Ani');
  const phoneLock = ani.native(localAuthentication);
  await turnLockOn(ani);
  // Never resolves, like a prompt that gets no answer. It has to come after turnLockOn, which sets
  // the result to false.
  phoneLock.passes = new Promise(() => {});
  const prompts = () => ani.calls('ExpoLocalAuthentication.authenticateAsync').length;
  await leaveAndReturn(ani);
  await ani.waitFor(() => prompts() === 1);
  // The first prompt is still open, and the PIN must work beside it.
  await enter(ani, PIN);
  await ani.see('Change PIN');

  await leaveAndReturn(ani);
  await ani.waitFor(() => prompts() === 2);
  ani.setAppState('background');
  ani.setAppState('active');
  // Two prompts were left without an answer, and by now there must have been two cancellations.
  // After that a new prompt can be answered and opens the app.
  await ani.waitFor(() => ani.calls('ExpoLocalAuthentication.cancelAuthenticate').length === 2);
  phoneLock.passes = true;
  await ani.press('Unlock with fingerprint or face');
  await ani.see('Change PIN');
});

test('the lock outlives a sign-in that ends with the app, and goes when somebody else signs in', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const entries = ani.native(secureStore);
  await turnLockOn(ani);
  // Starts the app anew and opens it with the PIN. It stops there, because the page behind the
  // lock depends on whether the sign-in was kept.
  async function reopen() {
    ani.restart();
    await ani.see('Enter your PIN');
    expect(besidesLockScreen(ani)).toEqual([]);
    await enter(ani, PIN);
  }
  // An older version didn't note who had signed in.
  entries.delete('qm-last-user');
  await reopen();
  await ani.see('Contacts');
  // With this value the sign-in ends when the app does. The next start must still show the lock
  // first, and only then ask for the phone number.
  entries.set('qm-remember', '0');
  await reopen();
  await ani.type('Phone number', ani.phoneNumber);
  await ani.press('Send code');
  await ani.type('Verification code', world.service.state.code);
  await ani.see('Contacts');
  await reopen();
  await world.signUpOn(ani, 'Citra');
  // Ani signing in again kept the lock, but for another account both the setting and the PIN must
  // go, or Citra would be shut out by a PIN she doesn't know.
  await ani.waitFor(() => !entries.has('qm-applock') && !entries.has('qm-applock-pin'));
  await ani.press('Settings');
  await ani.press('Security');
  await ani.see('As soon as it is left');
  expect(ani.has('Change PIN')).toBe(false);
});

test('a share from another app waits until the app is unlocked', async () => {
  const ani = await createWorld().signUp('Ani');
  await turnLockOn(ani);
  await leaveAndReturn(ani);
  // The shared text is set before the link is opened, as the link only tells the app that
  // something has come in.
  ani.native(sharing).incoming = [{ value: 'At noon', shareType: 'text', mimeType: 'text/plain' }];
  ani.openLink('quelmor://expo-sharing');
  await enter(ani, PIN);
  await ani.see('Send text to…');
  // Locking again with the list of chats open must hide that too, and unlocking must bring it back
  // with the share still waiting.
  await leaveAndReturn(ani);
  expect(besidesLockScreen(ani)).toEqual([]);
  await enter(ani, PIN);
  await ani.see('Send text to…');
});
