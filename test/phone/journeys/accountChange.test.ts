/** A sign-in can end at any moment. What the phone was doing for it must not reach the next user. */
import { existsSync, readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { deferred } from '#test/deferred';
import { audio } from '../native/audio';
import { calls } from '../native/calls';
import { addFile } from '../native/fileSystem';
import { location } from '../native/location';
import { notifications } from '../native/notifications';
import { pickers } from '../native/pickers';
import { secureStore } from '../native/secureStore';
import { sharing } from '../native/sharing';
import { createWorld, type World } from '../world';

/**
 * Leaves Ani's phone in the open chat with Budi. The word "Secret" marks what belongs to her
 * account.
 */
async function openChat() {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const { chatId } = await world.say(budi, ani, 'Secret words');
  await ani.press(/^Budi, Secret/);
  // Any match on the screen means that something of Ani's is still shown.
  const leftOfAni = () => ani.names().filter((name) => /Secret|Budi|106\.8/.test(name));

  /** `meanwhile` runs on the sign-in screen, before the next user signs up. */
  async function changeAccount(meanwhile = () => {}) {
    // The screen is checked twice, before `meanwhile` lets late work finish and again in Citra's
    // account, where the result of that work would show up.
    await world.endSignIn(ani);
    await ani.see('Phone number');
    expect(leftOfAni()).toEqual([]);
    meanwhile();
    await world.signUpOn(ani, 'Citra');
    expect(leftOfAni()).toEqual([]);
  }
  return { world, ani, budi, chatId, changeAccount };
}

test('a running call stops, and the next account is not marked as being in it', async () => {
  const { world, ani, budi, changeAccount } = await openChat();
  const callId = await world.ring(budi, ani, 'video');
  await ani.press('Answer call');
  await ani.waitFor(() => ani.native(calls).captured.size === 2);
  // The account may change only when the call is captured and its id is stored. Otherwise the
  // checks below would pass without anything having been ended.
  await ani.waitFor(() => ani.native(secureStore).get('qm-call-open') === callId);
  await changeAccount();
  // Sizes can't be negative, so the sum is 0 only when both collections are empty.
  await ani.waitFor(() => ani.native(calls).captured.size + ani.native(calls).openPeers.size === 0);
  expect(ani.native(secureStore).has('qm-call-open')).toBe(false);
});

test('a recording, a share, reminders and shown notifications end with the account', async () => {
  const { world, ani, changeAccount } = await openChat();
  // `Object.assign` returns the phone's own object, so `scheduled` is the live collection and not
  // a copy. The permission is set before the task that needs a reminder.
  const { scheduled } = Object.assign(ani.native(notifications), { permission: 'granted' });
  await ani.longPress(/^Secret words/);
  await ani.press('Make a task');
  await ani.press('Tomorrow');
  await ani.press('Create task');
  await ani.waitFor(() => scheduled.size === 1);
  await ani.press('Record a voice message');
  await ani.see('Cancel the recording');
  ani.native(sharing).incoming = [{ value: 'Secret', shareType: 'text', mimeType: 'text/plain' }];
  ani.openLink('quelmor://expo-sharing');
  await ani.see('Send text to…');

  const dismissals = () => ani.calls('ExpoNotificationPresenter.dismissAllNotificationsAsync');
  const before = dismissals().length;
  // Counted on the sign-in screen, so the dismissal must have come by then and not with the next
  // sign-up. One more than before also means that it happened just once.
  await changeAccount(() => expect(dismissals()).toHaveLength(before + 1));
  expect(ani.has('Send text to…')).toBe(false);
  await ani.waitFor(() => scheduled.size === 0 && !ani.native(audio).isRecording);
  // The recording that was cut off must not have been uploaded either.
  expect(world.service.state.media.size).toBe(0);
});

/** Lets the server send push messages. Returns the tokens that it has been given so far. */
function servePush({ service }: World) {
  const given: string[] = [];
  // Taken before the replacement below, which passes on all requests that aren't about push
  // messages.
  const { handle } = service;
  service.handle = async (request) => {
    const { pathname } = new URL(request.url);
    if (pathname === '/v1/push/config') return Response.json({ fcm: true });
    if (pathname !== '/v1/push/register') return handle(request);
    // Only a registration adds a token; other methods get the same empty answer. The caller holds
    // this very array and sees it grow.
    if (request.method === 'PUT') given.push((await request.json()).token);
    return new Response(null, { status: 204 });
  };
  return given;
}

// The text completes the title and also selects the branch below.
test.each(['closed the app without "Keep me signed in"', 'signed out'])(
  "the phone gets nothing more for somebody who %s, also if that can't be arranged at once",
  async (end) => {
    const world = createWorld();
    const given = servePush(world);
    const ani = await world.signUp('Ani', {
      prepare: (phone) => Object.assign(phone.native(notifications), { permission: 'granted' }),
    });
    const phone = ani.native(notifications);
    await ani.waitFor(() => given.length === 1);
    // From here on the phone can't get another token, so the old one outlasts the end of the
    // sign-in.
    phone.isPushServiceReachable = false;
    // Put in directly, so that there is a reminder to remove without creating a task first.
    phone.scheduled.set('qm-task-a-b', { identifier: 'qm-task-a-b', content: {}, trigger: {} });
    if (end === 'signed out') {
      await ani.press('Settings');
      await ani.press('Sign out');
      await ani.see('Sign out?');
      await ani.press('Sign out');
    } else {
      // With this value in the store, the restart has to end the sign-in instead of resuming it.
      ani.native(secureStore).set('qm-remember', '0');
      ani.restart();
    }
    await ani.see('Phone number');
    await ani.waitFor(() => phone.scheduled.size === 0);
    await ani.waitFor(
      () => ani.calls('ExpoNotificationPresenter.dismissAllNotificationsAsync').length > 0,
    );

    // The next user isn't registered with the token that the server still has for the first.
    ani.restart();
    await world.signUpOn(ani, 'Citra');
    // Citra is signed in, but the phone still has Ani's token, so nothing may have been registered
    // for her yet.
    expect(phone.pushToken).toBe('push-token-1');
    phone.isPushServiceReachable = true;
    // The return to the foreground is what lets the app try again, now that the service can be
    // reached.
    ani.setAppState('background');
    ani.setAppState('active');
    await ani.waitFor(() => given.length === 2);
    // The first token appears once, for Ani. A second entry of it would mean that Citra was
    // registered with it too.
    expect(given).toEqual(['push-token-1', 'push-token-2']);
  },
);

test('a position that is found after the end is not shown', async () => {
  const { ani, changeAccount } = await openChat();
  const fix = deferred<void>();
  ani.native(location).fix = fix.promise;
  await ani.press('Attach');
  await ani.press('Location');
  await ani.waitFor(() => ani.calls('ExpoLocation.getCurrentPositionAsync').length === 1);
  // The position arrives on the sign-in screen, and the last check in `changeAccount` would find
  // it in Citra's account.
  await changeAccount(fix.resolve);
});

test('a file whose download finishes after the end is not opened', async () => {
  const { world, ani, budi, chatId, changeAccount } = await openChat();
  const chat = `/v1/conversations/${chatId}`;
  const { id } = await budi.request(`POST ${chat}/media?name=Secret.bin`, Uint8Array.of(1, 2));
  await budi.request(`POST ${chat}/messages`, { id: 'file', body: '', mediaId: id });
  // Held back before the press, so that the download is sure to be under way when the account
  // ends. `changeAccount` releases it on the sign-in screen.
  const release = world.holdAnswer(`GET /v1/media/${id}`);
  await ani.longPress(/Secret.bin/);
  await ani.press(/^Share/);
  await ani.waitFor(() => ani.calls('FileSystem.downloadFileAsync').length === 1);
  await changeAccount(release);
  expect(ani.native(sharing).shared).toEqual([]);
});

test("a picked profile photo that is copied after the end doesn't become the next user's", async () => {
  const { world, ani, changeAccount } = await openChat();
  const copying = deferred();
  ani.native(pickers).copied = copying.promise;
  ani.back();
  await ani.press('Settings');
  await ani.press(/^Ani, /);
  await ani.press(/^Add .*photo/);
  // Unlike in the two tests above, the work finishes only after Citra has signed up, when an
  // upload would go to her account.
  await changeAccount();
  const uri = addFile(ani, 'cache/ImagePicker/a.jpg', Uint8Array.of(0xff, 0xd8, 0xff, 0xd9));
  ani.native(pickers).gallery.push({ uri, type: 'image' });
  copying.resolve();
  const cached = () => String(readdirSync(`${ani.storage}/cache`, { recursive: true }));
  // The removal of the copy shows that the app is done with the picked photo. Only then does the
  // missing upload in the log below prove anything.
  await ani.waitFor(() => !cached().includes('.jpg'));
  expect(JSON.stringify(await world.control('/log'))).not.toContain('avatar');
});

test('downloaded photos of people are removed, even after a kill at that moment', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await budi.request('PUT /v1/me/avatar', Uint8Array.of(0xff, 0xd8, 0xff, 0xd9));
  await world.say(budi, ani, 'Hello');
  const hasPhotos = () => existsSync(`${ani.storage}/cache/image_cache`);
  await ani.waitFor(hasPhotos);
  await world.endSignIn(ani);
  await ani.see('Phone number');
  await ani.waitFor(() => !hasPhotos());

  // Puts the folder back as if the app had been killed before it could delete it. The next start
  // has to do so, although nobody is signed in.
  addFile(ani, 'cache/image_cache/v2/budi.cnt', 'photo');
  ani.restart();
  await ani.see('Phone number');
  await ani.waitFor(() => !hasPhotos());
});
