/*
 * Plays whole calls through `startRunningCall` against a fake server, fake devices and a fake
 * clock, and checks the status line a user would read and the requests that went out. Each test
 * prepares the server's answers first, because `start` sets the session going at once; `talk` goes
 * on until the fake peer is connected. From there `pass` moves the time, and the call's own timers
 * do the rest. `server` and `call` are shared by the helpers and renewed as tests run, and the
 * teardown hangs up whatever `call` holds last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import type { CallRequest } from '#/calls/types';
import type { CallRecord } from '#/net/records';
import { audioSession, callAudio } from '#/platform/calls/callAudio';
import { callRecord, devices, fakeCallsApi, refusal } from '#test/fakeCalls';
import { statusLine } from './callView';
import { startRunningCall } from './runningCall';

// Both modules resolve to the same fake, so peers and rooms alike are found in the one `devices`
// object that is reset before each test.
vi.mock('#/platform/calls/webrtc', () => import('#test/fakeCalls'));
vi.mock('#/platform/calls/mediaRoom', () => import('#test/fakeCalls'));
// Reads `devices.permission` at the moment of asking, so a test can swap in a pending or rejected
// promise halfway through a call.
vi.mock('#/calls/current/callPermissions', () => ({
  requestCallPermissions: () => devices.permission,
}));

/**
 * The async variant also lets promise callbacks run between timers, so `pass(0)` settles answers
 * that are already there without moving the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const INCOMING = { dir: 'in', callId: 'k1' } as const;
const ringing = (more?: Partial<CallRecord>) => callRecord({ status: 'ringing', ...more });
let server: ReturnType<typeof fakeCallsApi>;
let call: ReturnType<typeof startRunningCall>;
const view = () => call.view.get();
const status = () => statusLine(view());

beforeEach(() => {
  vi.useFakeTimers();
  devices.reset();
  server = fakeCallsApi();
});

// However a call went, nothing of it may outlive its end screen.
afterEach(async () => {
  call.hangUp();
  // Has to run on the fake clock: real timers come back only after the count, which would
  // otherwise see nothing.
  await pass(5000);
  expect(vi.getTimerCount()).toBe(0);
  expect(devices.liveTracks()).toEqual([]);
  expect(devices.peers.filter((peer) => peer.connectionState !== 'closed')).toEqual([]);
  expect(devices.rooms.filter((room) => room.isIn)).toEqual([]);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Places an outgoing voice call unless the request says otherwise. `close` looks up `call` only
 * when it is invoked, which is why it may refer to a variable that is still being assigned.
 */
async function start(request: Partial<CallRequest> = {}) {
  call = startRunningCall({
    call: { chatId: 'you', mode: 'voice', dir: 'out', ...request },
    ...{ api: server.api, devUser: 'me', meId: 'me' },
    host: { close: () => call.stop(), restore: () => {} },
  });
  await pass(0);
}

/**
 * Connects the first peer since the reset, so it needs a call that goes the direct way and no
 * earlier peer in the same test.
 */
async function talk(request?: Partial<CallRequest>) {
  await start(request);
  devices.peers[0]!.become('connected');
  await pass(0);
}

test.each([
  [refusal(403, 'forbidden'), 'You cannot call here', false],
  [refusal(409, 'busy'), 'On another call', true],
  [new NetworkError(), 'Could not connect', true],
])('a start that fails with %s', async (error, text, retry) => {
  server.start.mockRejectedValue(error);
  await start();
  expect([status(), view().end?.retry]).toEqual([text, retry]);
});

test('hanging up before the start has answered still ends the call, even after the screen closed', async () => {
  // The id `k1` arrives with this answer after 9 s. An `end` request needs the id, so it can only
  // go out then, long after the hang-up at 0 s.
  server.start.mockImplementation(
    () => new Promise((resolve) => setTimeout(resolve, 9000, ringing())),
  );
  await start();
  call.hangUp();
  await pass(9000);
  expect(server.end).toHaveBeenCalledExactlyOnceWith('me', 'k1');
});

test('a hang-up that did not reach the server is sent before the next call is placed', async () => {
  await talk();
  // Fails once only; the repeated `end` gets the fake's usual answer.
  server.end.mockRejectedValueOnce(new NetworkError());
  call.hangUp();
  await pass(5000);
  await start();
  expect(server.end).toHaveBeenCalledTimes(2);
  // Call order numbers are shared by all mocks, so they compare across two of them. Index 1 is the
  // second request of each kind: the repeated `end` must have the lower number.
  expect(server.end.mock.invocationCallOrder[1]).toBeLessThan(
    server.start.mock.invocationCallOrder[1]!,
  );
});

test('leaving waits until the server knows, even for a call that is still being placed', async () => {
  server.start.mockImplementation(
    () => new Promise((resolve) => setTimeout(resolve, 2000, ringing())),
  );
  await start();
  // Counts inside `then`, at the moment `leave` resolves. Counting after the wait would also pass
  // if `leave` had resolved too early.
  const endsSent = call.leave().then(() => server.end.mock.calls.length);
  await pass(2000);
  expect(await endsSent).toBe(1);
});

test('leaving does not end a call that another device answered', async () => {
  await start(INCOMING);
  await call.leave();
  expect([status(), server.end.mock.calls]).toEqual(['Answered on another device', []]);
});

test('a call that is stopped and resumed stays muted', async () => {
  await talk();
  call.toggleMic();
  call.stop();
  // The `sfu` transport sends the resumed call to a room, where the fake shows whether the
  // microphone is on.
  server.get.mockResolvedValue(callRecord({ transport: 'sfu' }));
  await start({ callId: 'k1', resume: true });
  expect(devices.rooms).toMatchObject([{ isIn: true, micOn: false }]);
});

/**
 * A group record that lists nobody but the user, so the user's own state decides what the call
 * shows.
 */
const inGroup = (state: 'accepted' | 'missed' | 'invited') =>
  callRecord({ group: true, participants: [{ id: 'me', state, identity: '' }] });

// The title uses the row's index. The last row keeps ringing although the record's default status
// counts as answered in the first row: in a group, others may have joined while the user is still
// only invited.
test.each([
  [callRecord(), 'Answered on another device'],
  [callRecord({ status: 'missed' }), 'Missed call'],
  [callRecord({ status: 'ended', endReason: 'media_timeout' }), 'Could not connect'],
  [inGroup('accepted'), 'Answered on another device'],
  [inGroup('missed'), 'Missed call'],
  [inGroup('invited'), 'Incoming voice call'],
])('an incoming call follows its record (%#)', async (record, text) => {
  server.get.mockResolvedValue(record);
  await start(INCOMING);
  expect(status()).toBe(text);
});

test('an accept whose answer got lost connects the call unless another device took it', async () => {
  server.get.mockResolvedValue(ringing());
  await start(INCOMING);
  // The first accept takes effect, as the next read shows, but its answer is lost. The repeat is
  // then refused with a conflict, which here means the user's own accept, not another device's.
  server.accept.mockImplementationOnce(async () => {
    server.get.mockResolvedValue(callRecord());
    throw new NetworkError();
  });
  server.accept.mockRejectedValue(refusal(409, 'conflict'));
  await call.accept();
  await pass(3000);
  expect([status(), devices.rooms.length]).toEqual(['Connecting…', 1]);
  expect(server.token.mock.lastCall).toContainEqual({ resume: true });
});

test('an outdated record is dropped, and only a ringing call gives up on the network', async () => {
  // Version 2 says the call is answered. Taken after version 3, it would end the ringing with
  // "Answered on another device".
  server.get
    .mockResolvedValueOnce(ringing({ version: 3 }))
    .mockResolvedValueOnce(callRecord({ version: 2 }));
  server.get.mockRejectedValue(new NetworkError());
  await start(INCOMING);
  await pass(1700);
  expect(status()).toBe('Incoming voice call');
  await pass(70_000);
  expect([status(), server.get.mock.calls.length]).toEqual(['Connection lost', 10]);
  // Reads still fail here, yet the connected call goes on counting: 300,000 ms read as 5:00.
  await talk();
  await pass(300_000);
  expect(status()).toBe('5:00');
});

test('a read that sees the own accept first does not end the call', async () => {
  // Reads after the first show the call as answered while the accept is still on its way for 3 s.
  server.get.mockResolvedValueOnce(ringing());
  server.accept.mockImplementation(
    () => new Promise((resolve) => setTimeout(resolve, 3000, callRecord())),
  );
  await start(INCOMING);
  // Two presses at once must share one request and one peer.
  await Promise.all([call.accept(), call.accept()]);
  await pass(3000);
  expect([status(), server.accept.mock.calls.length, devices.peers.length]).toEqual([
    'Connecting…',
    1,
    1,
  ]);
});

test('a call that is cancelled during the permission question is not accepted', async () => {
  server.get
    .mockResolvedValueOnce(ringing())
    .mockResolvedValue(callRecord({ status: 'cancelled' }));
  devices.permission = new Promise((resolve) => setTimeout(resolve, 3000));
  await start(INCOMING);
  // Not awaited: the permission takes 3 s of fake time, which only the following `pass` lets go
  // by.
  void call.accept();
  await pass(3000);
  expect([status(), server.accept.mock.calls.length]).toEqual(['Call canceled', 0]);
});

test('mute pressed on the way to the room holds, and waiting alone is not counted', async () => {
  await talk();
  await pass(5000);
  // The token takes 2 s, so the press on mute 1 s later falls between the direct connection and
  // the room.
  server.token.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 2000, {})));
  await call.toggleCam();
  await pass(1000);
  call.toggleMic();
  await pass(9000);
  const room = devices.rooms[0]!;
  // The empty list shows that the room's microphone was not touched after joining.
  expect([status(), room.camOn, room.setMicrophone.mock.calls]).toEqual([
    'Reconnecting…',
    true,
    [],
  ]);
  room.others = [{ identity: 'p-you', active: true }];
  room.events.onChange();
  await pass(1000);
  // Five seconds of talk before the move plus one since the other person appeared; the ten seconds
  // between them are left out.
  expect(status()).toBe('0:06');
});

test.each([
  ['microphone', 'mic', () => call.toggleMic()],
  ['camera', 'cam', () => call.toggleCam()],
] as const)(
  'a %s that is allowed during the call starts with the next press',
  async (_, device, press) => {
    devices.permission = Promise.reject(new Error('refused'));
    await talk({ mode: 'video' });
    expect(view()).toMatchObject({ isMuted: true, isCameraOn: false });
    devices.permission = Promise.resolve();
    await press();
    await pass(0);
    // Matching against an array also checks its length, so exactly one room may exist.
    expect(devices.rooms).toMatchObject([{ isIn: true, [`${device}On`]: true }]);
    expect(view().media.mediaErrorKind).toBeUndefined();
  },
);

test('a direct call outlives an outage of the whole network', async () => {
  await talk();
  const requests = [server.signals, server.get, server.ping];
  for (const request of requests) request.mockRejectedValue(new NetworkError());
  await pass(5000);
  devices.peers[0]!.become('disconnected');
  // The direct connection gets 8 s to recover: at 7,999 ms the call still waits, and one
  // millisecond later it is in a room.
  await pass(7999);
  expect(status()).toBe('Reconnecting…');
  await pass(1);
  expect(devices.rooms).toMatchObject([{ isIn: true }]);
});

test.each([
  ['a call of two', callRecord(), 'Reconnecting…'],
  ['a group call of two', callRecord({ group: true }), 'Reconnecting…'],
  ['a group call that the others have left', inGroup('accepted'), 'Waiting for others…'],
])('somebody who is left alone in %s', async (_, record, text) => {
  // With `sfu` in the first answer the call goes straight to a room, without a peer before it.
  server.start.mockResolvedValue({ ...record, transport: 'sfu' });
  await start();
  const room = devices.rooms[0]!;
  // The other person joins and then leaves, so being alone follows from a departure and not from
  // nobody having come.
  for (const others of [[{ identity: 'p-you', active: true }], []]) {
    room.others = others;
    room.events.onChange();
    await pass(0);
  }
  expect(status()).toBe(text);
});

test('a broken call of two is reconnecting until it is lost, and never "could not connect"', async () => {
  server.fallback.mockRejectedValue(new NetworkError());
  await talk();
  await pass(5000);
  devices.peers[0]!.become('disconnected');
  await pass(15_000);
  expect(status()).toBe('Reconnecting…');
  await pass(20_000);
  // The 13 seconds are 5 of talk and the 8 in which the direct connection might still have
  // recovered. The rest of the reconnecting is not counted.
  expect([status(), view().seconds]).toEqual(['Connection lost', 13]);
  expect(server.end.mock.calls).toEqual([['me', 'k1']]);
});

test('somebody who was hung up on while reconnecting is not told to check the network', async () => {
  // The conflict comes after the 8 s of waiting and tells that the call is already over, so no
  // `end` is sent either.
  server.fallback.mockRejectedValue(refusal(409, 'conflict'));
  await talk();
  devices.peers[0]!.become('disconnected');
  await pass(8000);
  expect([status(), view().end?.detail, server.end.mock.calls]).toEqual([
    'Call ended',
    undefined,
    [],
  ]);
});

test('a failed connection tells the server and does not repeat its text as the detail', async () => {
  // The ICE request fails after the call was placed, so the server has a call that must be ended.
  server.ice.mockRejectedValue(refusal(400));
  await start();
  expect([status(), view().end?.detail]).toEqual(['Could not connect', undefined]);
  expect(server.end).toHaveBeenCalledExactlyOnceWith('me', 'k1', false, true);
});

test('another call mutes this one, gives the microphone back, and ends it after five minutes', async () => {
  let report = (_isSilenced: boolean) => {};
  // Set before the call starts, so that its listener lands in `report` and the test can play the
  // other call.
  callAudio.onMicSilenced = (listener) => {
    report = listener;
    return () => {};
  };
  const mutedAfter = async (isSilenced: boolean, ms: number) => {
    report(isSilenced);
    await pass(ms);
    return view().isMuted;
  };
  await talk();
  // Silence counts as a mute only after 1,500 ms, so a short interruption changes nothing.
  expect(await mutedAfter(true, 1499)).toBe(false);
  expect(await mutedAfter(true, 1500)).toBe(true);
  expect(await mutedAfter(false, 2000)).toBe(false);
  // Now the user mutes as well, and the end of the other call must not undo that.
  call.toggleMic();
  await mutedAfter(true, 1500);
  expect(await mutedAfter(false, 2000)).toBe(true);
  // The 1,500 ms until the mute plus 300,000 ms, which are the five minutes.
  await mutedAfter(true, 301_500);
  expect(status()).toMatch(/another call went on too long/);
});

test.each([
  ['video', ['earpiece'], ['speaker']],
  ['video', ['headset'], []],
  ['video', ['earpiece', 'headset', 'earpiece'], ['speaker', 'headset', 'speaker']],
  ['voice', ['earpiece', 'headset'], []],
] as const)('a %s call beside %s in turn selects %j', async (mode, besideSpeaker, selected) => {
  const outputs = vi.spyOn(audioSession, 'outputs');
  const select = vi.spyOn(audioSession, 'select');
  await talk({ mode });
  for (const other of besideSpeaker) {
    outputs.mockResolvedValue([other, 'speaker']);
    // Long enough for the changed list of outputs to be noticed.
    await pass(10_000);
  }
  expect(select.mock.calls.flat()).toEqual(selected);
  // Without a selection `at(-1)` is undefined, and the speaker is expected to be off.
  expect(view().isSpeakerOn).toBe(selected.at(-1) === 'speaker');
});
