/*
 * Plays a direct call from connecting to its end against a fake server, fake devices and a fake
 * clock. `start` opens a connection and hands back its peer; the tests switch the peer's state
 * with `become` and compare its `steps`, the latest `snapshot` and the calls that the server
 * received. Ending the account after each test closes whatever is still open, and then no timer
 * and no live track may remain, so every test checks the clean-up too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import type { CallSignal } from '#/net/records';
import { devices, fakeCallsApi, refusal } from '#test/fakeCalls';
import { P2PConnection, type P2POptions, type P2PSnapshot } from './P2PConnection';
import { verificationCodeOf } from './verificationCode';

// Vitest lifts this above the imports, so `P2PConnection` already loads with the fake peers.
vi.mock('#/platform/calls/webrtc', () => import('#test/fakeCalls'));

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
let server: ReturnType<typeof fakeCallsApi>;
let snapshot: P2PSnapshot;
const onView = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  devices.reset();
  onView.mockClear();
  server = fakeCallsApi();
});
afterEach(() => {
  server.account.abort();
  // The timers must still be the fake ones here, since only those can be counted.
  expect([vi.getTimerCount(), devices.liveTracks()]).toEqual([0, []]);
  vi.useRealTimers();
});

async function start(more: Partial<P2POptions> = {}) {
  const connection = new P2PConnection({
    ...{ api: server.api, devUser: 'me', callId: 'k1', role: 'caller', onView },
    ...{ wantVideo: true, micOn: true, camOn: true },
    onChange: (next) => {
      snapshot = next;
    },
    ...more,
  });
  // Not awaited, because a start that falls back can wait on timers that only the test moves.
  // Passing 0 ms lets the settings and the devices arrive, so the peer exists afterwards.
  void connection.start();
  await pass(0);
  return { connection, peer: devices.peers[0]! };
}

async function connected() {
  const started = await start();
  started.peer.become('connected');
  await pass(0);
  return started;
}

test('both ends get the same code, and none without a fingerprint', () => {
  const [one, other] = ['v=0\r\na=fingerprint:SHA-256 FF:00 \r\n', 'a=fingerprint:sha-256 01:00'];
  expect([verificationCodeOf(one, other), verificationCodeOf(other, one)]).toEqual([
    '0513',
    '0513',
  ]);
  expect(verificationCodeOf(one, 'v=0')).toBeUndefined();
});

test('candidates that overtake the offer are added after it, before the answer', async () => {
  // The callee needs the offer, seq 3, before it can use the candidates 1 and 2. The answer, seq
  // 4, is not meant for a callee and leaves no step.
  const signals: CallSignal[] = [
    { seq: 1, kind: 'ice', data: 'first' },
    { seq: 4, kind: 'answer', data: { type: 'answer' } },
    { seq: 2, kind: 'ice', data: 'second' },
    { seq: 3, kind: 'offer', data: { type: 'offer' } },
  ];
  server.signals.mockResolvedValueOnce({ signals, transport: 'p2p' });
  const { peer } = await start({ role: 'callee' });
  await pass(700);
  expect(peer.steps).toEqual(['remote offer', 'first', 'second', 'local answer']);
  // The next poll continues after the highest number seen, 4, not after the last in the list, 3.
  expect(server.signals).toHaveBeenLastCalledWith('me', 'k1', 4);
});

test('an offer that the server passes on twice is answered once', async () => {
  const offer = { kind: 'offer', data: { type: 'offer', sdp: 'v=0' } } as const;
  const signals = [1, 2].map((seq) => ({ seq, ...offer }));
  server.signals.mockResolvedValueOnce({ signals, transport: 'p2p' });
  const { peer } = await start({ role: 'callee' });
  await pass(700);
  expect(peer.steps).toEqual(['remote offer', 'local answer']);
});

test.each([
  [8000, 8000],
  [Number.NaN, 5000],
  [60_000, 25_000],
])('with a window of %d ms it falls back after %d ms', async (connectTimeoutMs, afterMs) => {
  server.ice.mockResolvedValue({ iceServers: [], relayOnly: false, connectTimeoutMs });
  await start();
  await pass(afterMs - 1);
  expect(server.fallback).not.toHaveBeenCalled();
  // This ends 400 ms after the window, by when the move must be complete. The window is kept
  // between bounds: 60 000 becomes 25 000, and a value that is no number becomes 5000.
  await pass(401);
  expect(onView).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ transport: 'sfu' }));
});

test('a lost connection restarts ICE once, and falls back only if it stays lost', async () => {
  const { peer } = await connected();
  peer.become('disconnected');
  await pass(7999);
  expect(snapshot.status).toBe('reconnecting');
  // The second offer comes from the ICE restart.
  expect(peer.steps).toEqual(['local offer', 'local offer']);
  peer.become('connected');
  // Passes the 8000 ms mark of the first outage, whose limit must no longer fire after the
  // reconnect.
  await pass(1000);
  expect(snapshot.status).toBe('connected');
  // Only the first connect starts the heartbeat. `connectMs` is 0 because the clock had not moved
  // since the start.
  expect(server.ping).toHaveBeenCalledExactlyOnceWith('me', 'k1', { path: 'direct', connectMs: 0 });
  peer.become('disconnected');
  await pass(8000);
  expect(onView).toHaveBeenCalledOnce();
});

test('a fallback is tried six times, unless the direct path comes back', async () => {
  server.fallback.mockRejectedValue(new NetworkError());
  const { connection, peer } = await connected();
  peer.become('disconnected');
  await pass(8000);
  peer.become('connected');
  // The first try failed while the path was down. After its pause of 1000 ms the path is up again,
  // which ends the fallback.
  await pass(5000);
  expect([snapshot.status, server.fallback.mock.calls.length]).toEqual(['connected', 1]);
  // Started while the path is up, so this fallback doesn't stop for a working path. The loss that
  // follows must not show as reconnecting either.
  void connection.moveToServer();
  peer.become('disconnected');
  expect(snapshot.status).toBe('fallback');
  // The pauses of 1, 2, 4, 8 and 8 s add up to 23 s and separate six tries. With the one from
  // before that makes seven.
  await pass(23_000);
  expect([snapshot.status, server.fallback.mock.calls.length]).toEqual(['failed', 7]);
});

test('the sixth failed poll in a row fails a connection that is not up', async () => {
  // The longest window keeps the connect limit from moving the call before the polls have failed.
  server.ice.mockResolvedValue({ iceServers: [], relayOnly: false, connectTimeoutMs: 25_000 });
  server.signals.mockRejectedValue(new NetworkError());
  const { connection } = await start();
  // The start has already polled once, so the fifth tick brings the sixth failure.
  for (let failures = 1; failures <= 5; failures++) {
    expect(snapshot.status).toBe('connecting');
    connection.tick();
    await pass(1);
  }
  expect(snapshot.status).toBe('failed');
});

test('a rate limit holds poll and ping back, and being hung up on is no failure', async () => {
  server.signals.mockRejectedValueOnce(refusal(429, 'rate_limited', 5));
  server.ping.mockRejectedValue(refusal(409));
  const { connection, peer } = await start();
  connection.tick();
  peer.become('connected');
  await pass(4999);
  // The 429 asks for 5 s, which hold back both the poll that `tick` requests and the first ping.
  expect([server.signals.mock.calls.length, server.ping.mock.calls.length]).toEqual([1, 0]);
  await pass(60_000);
  // The 409 stops the pings after one, but doesn't end the connection by itself.
  expect([snapshot.status, server.ping.mock.calls.length]).toEqual(['connected', 1]);
});

test('without devices the call only receives, and stays direct while they are refused', async () => {
  devices.permission = Promise.reject(new Error('refused'));
  const { connection, peer } = await start();
  // The connection was negotiated without a microphone. As access is still refused, the switch
  // goes back to off and the call is not moved to the server.
  await connection.setMic(true);
  expect(server.fallback).not.toHaveBeenCalled();
  expect(peer.steps).toEqual(['receive audio', 'receive video', 'local offer']);
  expect(snapshot).toMatchObject({ status: 'connecting', mediaErrorKind: 'noAccess' });
  expect(snapshot).toMatchObject({ micOn: false, camOn: false });
});

test('two quick flips make one swap, and a camera that opens after the end is stopped', async () => {
  const { connection } = await connected();
  await connection.setCam(false);
  await Promise.all([connection.flipCamera(), connection.flipCamera()]);
  expect(snapshot).toMatchObject({ frontCamera: false, localVideo: { enabled: false } });
  // Microphone, first camera and one swapped camera: the second flip opened nothing. The new
  // camera also stays disabled, as the user had turned it off.
  expect(devices.tracks).toHaveLength(3);
  const late = connection.flipCamera();
  connection.close();
  await late;
  // The fourth track opened after `close`. The check after each test fails if it is still live.
  expect(devices.tracks).toHaveLength(4);
});
