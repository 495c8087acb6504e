/** The real room client of the phone, against a stand-in for the media server's signalling. */
import { expect, test, vi } from 'vitest';
import { calls } from '../native/calls';
import { mediaServer } from '../native/mediaServer';
import { createWorld } from '../world';

/** Ani's phone rings for a video call that runs through the room. */
async function ringAni() {
  const world = createWorld();
  // The real `handle` is taken before the spy replaces it. Read inside the mock, it would be the
  // mock itself, and each request other than one for a token would call itself without end.
  const { handle } = world.service;
  // The local server names its room for browsers, by a path on its own address.
  vi.spyOn(world.service, 'handle').mockImplementation(async (request) =>
    request.url.endsWith('/token')
      ? Response.json({ url: 'wss://room.test', token: 'secret' })
      : handle(request),
  );
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const { chatId } = await world.say(budi, ani, 'Free?');
  await ani.see(/^Budi, Free/);
  const start = { calleeIds: [ani.id], mode: 'video', conversationId: chatId };
  const room = ani.native(mediaServer);
  room.other = (await budi.request('POST /v1/calls', start)).participants[0].identity;
  const { captured, openPeers } = ani.native(calls);
  // Joins the enabled devices into one string, in the order in which they were captured. A camera
  // gives its `facingMode`, and a device without one gives its kind, so a microphone with the rear
  // camera reads `audio,environment`. Captured but disabled devices are left out, and with none
  // enabled the result is an empty string.
  const running = () =>
    [...captured.values()]
      .filter(({ enabled }) => enabled)
      .map(({ kind, settings }) => settings.facingMode ?? kind)
      .join();
  return {
    ani,
    room,
    expectRunning: (devices: string) => expect.poll(running, { timeout: 20_000 }).toBe(devices),
    expectNothingLeft: () => ani.waitFor(() => captured.size + openPeers.size === 0),
  };
}

test('a call in the room shows both cameras, stays muted over a rejoin and frees its devices', async () => {
  const { ani, room, expectRunning, expectNothingLeft } = await ringAni();
  await ani.press('Answer call');
  await ani.see('Swap the two videos');
  expect(room.joins).toEqual([
    expect.stringMatching(/^wss:\/\/room\.test\/rtc\?.*access_token=secret/),
  ]);
  // Compares with `false` because a track that was never reported is undefined, which must not
  // count as unmuted.
  await ani.waitFor(() => room.muted.audio === false && room.muted.video === false);

  await ani.press('More call options');
  await ani.press(/^Switch camera/);
  await expectRunning('audio,environment');
  await ani.press('Turn camera off');
  await ani.press('Mute microphone');
  await ani.waitFor(() => room.muted.audio && room.muted.video);
  await expectRunning('');
  await ani.press('Turn camera on');
  await expectRunning('environment');

  // Forgets what the first connection reported. After this, `video === false` can only come from
  // the rejoin and not from the camera that was turned on before it.
  room.muted = {};
  room.send({ leave: { reason: 'SERVER_SHUTDOWN', action: 'DISCONNECT' } });
  await ani.see('Reconnecting…');
  await ani.waitFor(() => room.muted.video === false);
  await ani.see('Swap the two videos');
  // The rejoined call starts with the front camera, although the rear one ran before. `audio` is
  // missing from the string because the microphone was muted before the break and has to stay so.
  await expectRunning('user');

  // Unlike the shutdown above, this reason must end the call instead of starting another rejoin.
  room.send({ leave: { reason: 'DUPLICATE_IDENTITY', action: 'DISCONNECT' } });
  await ani.see(/another device/);
  await expectNothingLeft();
});

test('muting and hanging up work while the camera is still being published', async () => {
  const { ani, room, expectRunning, expectNothingLeft } = await ringAni();
  // Set before answering, so that the camera never gets past publishing while the microphone is
  // muted and the call is ended.
  room.stalls = 'video';
  await ani.press('Answer call');
  await expectRunning('audio,user');
  await ani.press('Mute microphone');
  await expectRunning('user');
  await ani.press('End call');
  await expectNothingLeft();
});
