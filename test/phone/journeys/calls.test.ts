/*
 * Drives calls between Ani's phone and Budi, who has no phone here and acts through requests to
 * the local server. Each test first lets a message from Budi reach the chat list, then starts a
 * call from one side. Results are read in three places: the screen, the recorded calls to native
 * modules and the server's own state. Most steps wait for an effect before the next one, because
 * the phone and the server work side by side and a step taken too early would meet a call that
 * isn't there yet.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { audio } from '../native/audio';
import { calls } from '../native/calls';
import { notifications } from '../native/notifications';
import { notifyKit } from '../native/notifyKit';
import { system } from '../native/reactNative';
import { createWorld } from '../world';

/** The sounds of messages keep at least this distance. */
const SOUND_GAP_MS = 1500;
/**
 * The two tests that send this offer both expect the security code 0513 on the screen, so a change
 * to the fingerprint changes that expectation too.
 */
const OFFER = { type: 'offer', sdp: 'v=0\r\na=fingerprint:sha-256 01:00\r\n' };

test('a video call rings, runs with its service and floating window, and leaves nothing behind', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  // Looks at the whole record since the phone started. It proves that a method was called at least
  // once, not that it was called again after the latest step.
  const called = (method: string) => ani.waitFor(() => ani.calls(method).length > 0);
  const sound = ani.native(notifications);
  // Silence covers the first two messages. The wait for the channel query shows that the app has
  // looked at the setting before it is lifted, and the sleep keeps the third message clear of the
  // gap. One entry in `sounds` after three messages then proves that the silenced ones stayed
  // quiet.
  sound.isSilenced = true;
  const { chatId } = await world.say(budi, ani, 'Free?');
  await ani.see(/^Budi, Free/);
  await world.say(budi, ani, 'Now?');
  await called('ExpoNotificationChannelManager.getNotificationChannelAsync');
  sound.isSilenced = false;
  await sleep(SOUND_GAP_MS);
  await world.say(budi, ani, 'Please?');
  await ani.waitFor(() => sound.sounds.length > 0);
  expect(sound.sounds).toEqual(['messages']);

  const call = `/v1/calls/${await world.ring(budi, ani, 'video')}`;
  await ani.see('Incoming video call');
  await called('InCallManager.startRingtoneWithVibration');
  await ani.press('Answer call');
  // Two captured devices are the microphone and the camera. Budi's offer follows only once both
  // are there.
  await ani.waitFor(() => ani.native(calls).captured.size === 2);
  await budi.request(`POST ${call}/signal`, { kind: 'offer', data: OFFER });
  await ani.see('Security code 0513');
  await called('InCallManager.stopRingtone');
  await called('NotifeeApiModule.displayNotification');

  await ani.press('Turn speaker off');
  await ani.see('Turn speaker on');
  // Compares the whole list, so it also proves the start: a video call chooses the speaker by
  // itself, and the button then moves the sound to the earpiece.
  expect(ani.calls('LivekitReactNativeModule.selectAudioOutput')).toEqual([
    ['speaker'],
    ['earpiece'],
  ]);
  await ani.press('More call options');
  await ani.press(/^Switch camera/);
  await called('WebRTCModule.senderReplaceTrack');
  await ani.press('More call options');
  await ani.press(/^Add person/);
  await ani.press('Close participants');

  // Back leaves the call running and only minimizes it, which is why the chat list then offers the
  // way back to it.
  await ani.back();
  await ani.press(/^Back to call: Budi/);
  await ani.see('End call');
  world.tapMessageNotification(ani, chatId);
  await ani.see(/^Write a message/);
  await ani.see(/^Back to call: Budi/);
  // The player of a video in the chat does this.
  ani.native(calls).autoEnters = false;
  // The test has just turned this off, so it can become true again only if the app sets it anew.
  await ani.waitFor(() => ani.native(calls).autoEnters);
  // The window flag is set before the app state changes, so that the app already finds itself in
  // the floating window when it goes to the background. Neither the banner nor the call's buttons
  // may show there.
  ani.native(calls).isInPip = true;
  await ani.setAppState('background');
  await ani.seeNo(/^Back to call/);
  expect(ani.has('End call')).toBe(false);
  ani.native(calls).isInPip = false;
  await ani.setAppState('active');

  await ani.press('End call');
  await ani.press('Close');
  await called('NotifeeApiModule.stopForegroundService');
  await ani.waitFor(() => ani.native(notifyKit).runningTasks.size === 0);
  await called('LivekitReactNativeModule.stopAudioSession');
  // Adds both sizes, so that a device still captured or a peer still open keeps the wait going.
  await ani.waitFor(() => ani.native(calls).captured.size + ani.native(calls).openPeers.size === 0);
  await ani.back();
  await ani.press('Calls');
  await ani.see(/^Budi, Incoming call/);
});

test('the floating window shows nothing but calls, even after one has ended', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'The key is under the mat');
  await ani.see(/^Budi, The key/);
  const ring = async () => `/v1/calls/${await world.ring(budi, ani, 'video')}`;
  // Turning the names into a string joins them with commas. It equals `Call ended` only when that
  // is the single name on the screen; one more name, such as `Close`, would give `Call
  // ended,Close`.
  const showsOnlyTheEnd = () => ani.waitFor(() => `${ani.names()}` === 'Call ended');

  const first = await ring();
  await ani.press('Answer call');
  await ani.press('Minimize call');
  await ani.press('Create new');
  await ani.see('New channel');
  ani.native(calls).isInPip = true;
  ani.setAppState('background');
  await ani.seeNo('New channel');
  await budi.request(`POST ${first}/end`);
  await showsOnlyTheEnd();

  // The second call arrives while the window still shows the end of the first. It has to replace
  // that text and then leave the same lone text behind, without uncovering the sheet underneath.
  const second = await ring();
  await ani.see('Incoming video call');
  await budi.request(`POST ${second}/end`);
  await showsOnlyTheEnd();
  // The system reports the window for a moment longer.
  ani.setAppState('active');
  await showsOnlyTheEnd();
  ani.native(calls).isInPip = false;
  // The sheet opened before the window was still there all along, and shows again once the window
  // is gone.
  await ani.see('New channel');
});

test('a server without a media room ends a call that needs one', async () => {
  const world = createWorld({ limits: { callRooms: 0 } });
  const ani = await world.signUp('Ani');
  // Without the permission, the call has no foreground service that could be stopped.
  ani.native(system).refusedPermissions.add('android.permission.RECORD_AUDIO');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Free?');
  await ani.see(/^Budi, Free/);
  await ani.press('Calls');
  await ani.press('New call');
  await ani.press('Voice call with Budi');
  // The phone shows its call before the server must know of it. Without this wait, Budi could ask
  // for the active call too early and get none to accept.
  await ani.waitFor(() => world.service.state.calls.byId.size > 0);
  const { call } = await budi.request('GET /v1/calls/active');
  await ani.see('Ringing…');
  await ani.waitFor(() => ani.native(audio).played.length > 0);
  // The call rings without a room. Accepting is the step that makes the phone need one, and with a
  // limit of 0 that ends the call.
  await budi.request(`POST /v1/calls/${call.id}/accept`);
  await ani.see('Calls are not available on this server');
  expect(ani.has('Call again')).toBe(false);
  await ani.waitFor(() => ani.native(audio).players.size === 0);
});

test('after a restart, only a call that this phone was in goes on', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Free?');
  await ani.see(/^Budi, Free/);
  const ring = async () => `/v1/calls/${await world.ring(budi, ani, 'voice')}`;
  // Holds for every call on the server and would also hold for none, so a call must have been
  // started before. It is used while there is just one.
  const isNow = (expected: string) =>
    ani.waitFor(() =>
      [...world.service.state.calls.byId.values()].every(({ status }) => status === expected),
    );

  const first = await ring();
  await ani.press('Answer call');
  await isNow('accepted');
  await budi.request(`POST ${first}/signal`, { kind: 'offer', data: OFFER });
  await ani.see('Security code 0513');
  // Taken away in the middle of the call, so that the restarted phone finds its call still
  // accepted but can't join a room for it.
  world.service.state.limits.callRooms = 0;
  ani.restart();
  // The call goes on in the room, which the server now lacks.
  await ani.see('Calls are not available on this server');
  await ani.press('Close');
  await isNow('ended');

  const second = await ring();
  await ani.see('Answer call');
  // The app is stopped before the accept goes out under its account, so this phone has never been
  // in the call by its own doing.
  ani.kill();
  // Another device of the account answers.
  await ani.request(`POST ${second}/accept`);
  const handle = vi.spyOn(world.service, 'handle');
  ani.restart();
  // Matches a part of the address. With the slash that the last check adds, `/v1/calls/x/signal`
  // is found while `/v1/calls/x` is not.
  const requests = (path: string) => handle.mock.calls.filter(([{ url }]) => url.includes(path));
  await ani.waitFor(() => requests('/v1/calls/active').length === 1);
  // The app asks again only while it is in no call.
  ani.setAppState('active');
  await ani.waitFor(() => requests('/v1/calls/active').length > 1);
  // Its token, signals and pings. A question about the call itself can be left from before.
  expect(requests(`${second}/`)).toEqual([]);
});
