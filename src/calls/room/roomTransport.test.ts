/*
 * Drives the transport, the visit and the token retries together, with a fake room, fake devices
 * and a fake server on a fake clock. A test joins, lets time pass, makes the room drop or the
 * server refuse, and then reads the media state that the user would see. After each test the
 * sign-in ends, which must leave no timer running and no room joined. This check covers every
 * test, so a test needn't stop its own call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { devices, fakeCallsApi, refusal } from '#test/fakeCalls';
import { createRoomTransport } from './roomTransport';

vi.mock('#/platform/calls/mediaRoom', () => import('#test/fakeCalls'));

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
let server: ReturnType<typeof fakeCallsApi>;

beforeEach(() => {
  vi.useFakeTimers();
  devices.reset();
  // New for each test, because a call doesn't start on a sign-in that has already ended.
  server = fakeCallsApi();
});
afterEach(async () => {
  server.account.abort();
  await pass(0);
  expect([vi.getTimerCount(), devices.rooms.some((room) => room.isIn)]).toEqual([0, false]);
  vi.useRealTimers();
});

function join(resume = false) {
  const prefs = { mic: true, cam: false };
  const transport = createRoomTransport({ api: server.api, devUser: 'me', prefs });
  transport.start('k1', resume);
  // The visit creates its room at once, before the token arrives, so the last room is the one of
  // this join.
  return { transport, media: transport.media.get, room: devices.rooms.at(-1)! };
}

// The counts include the first request. A network failure gets three retries, which makes 4; a
// resumed join waits 4, 8 and 12 seconds for the other connection, also 4; a rate limit gets four
// waits, which makes 5. The other refusals are final at once.
test.each([
  ['the network', new NetworkError(), false, 4, { status: 'failed' }],
  ['no media service', refusal(503, 'livekit_not_configured'), false, 1, { status: 'unavailable' }],
  ['another device', refusal(409, 'held_elsewhere'), false, 1, { movedElsewhere: true }],
  ['another device, resuming', refusal(409, 'held_elsewhere'), true, 4, { movedElsewhere: true }],
  ['the end of the call', refusal(409, 'conflict'), false, 1, { status: 'over' }],
  ['a short rate limit', refusal(429, 'rate_limited', 1), false, 5, { status: 'failed' }],
])('a token refused by %s', async (_name, error, resume, requests, outcome) => {
  server.token.mockRejectedValue(error);
  const { media } = join(resume);
  await pass(60_000);
  expect(server.token).toHaveBeenCalledTimes(requests);
  expect(media()).toMatchObject(outcome);
});

test('a long rate limit also holds back the next join', async () => {
  server.token.mockRejectedValue(refusal(429, 'rate_limited', 300));
  join();
  await pass(0);
  const { media } = join();
  await pass(0);
  // The server asks for 300 seconds, more than the minute a join may take. The second join
  // therefore fails without a request, and the count stays at 1.
  expect([media().status, server.token.mock.calls.length]).toEqual(['failed', 1]);
});

test('a failed join is logged without the text that may hold the token', async () => {
  const { room, media } = join();
  // This is in time, because the join is still waiting for its token.
  room.connect.mockRejectedValue(new Error('wss://room?access_token=secret'));
  await pass(0);
  expect(media().error).toMatch(/could not connect/);
  expect(warn).toHaveBeenLastCalledWith('call: join failed', 'Error', undefined);
});

test('muting during a recovery holds, and five failed attempts give up', async () => {
  const { transport, room, media } = join();
  await pass(0);
  room.drop();
  expect(media().reconnecting).toBe(true);
  // There is no connection to mute, so only the preference changes.
  await transport.toggleMic();
  await pass(1250);
  expect(media()).toMatchObject({ reconnecting: false, participants: [{ micOn: false }] });
  // The one call comes from the first join. After the recovery both devices are unwanted, so
  // neither is touched.
  expect(room.setMicrophone).toHaveBeenCalledExactlyOnceWith(true);

  // Clearing the count leaves out the two connections made so far.
  room.connect.mockClear().mockRejectedValue(new Error('down'));
  room.drop();
  await pass(30_000);
  expect(room.connect).toHaveBeenCalledTimes(5);
  expect(media()).toMatchObject({ reconnecting: false, status: 'failed' });
});

test('a call that the others ended during a recovery is over, not lost', async () => {
  const { room, media } = join();
  await pass(0);
  // The refusal is final, so the recovery ends at its first attempt, well within the two seconds.
  server.token.mockRejectedValue(refusal(409, 'conflict'));
  room.drop();
  await pass(2000);
  expect(media()).toMatchObject({ reconnecting: false, status: 'over' });
});

test('muting takes effect while the join waits for the camera, and can be undone', async () => {
  const { transport, room } = join();
  // The join hasn't connected yet, so this only records that the camera is wanted.
  await transport.toggleCam();
  room.setCamera = () => new Promise((resolve) => setTimeout(resolve, 5000));
  await pass(0);
  await transport.toggleMic();
  expect(room.micOn).toBe(false);
  // Unmuting waits for the camera. After its five seconds the join sees that the microphone is off
  // but wanted, and switches it on.
  await transport.toggleMic();
  await pass(5000);
  expect(room.micOn).toBe(true);
});

test('a device problem is reported until the device works', async () => {
  const { transport, media, room } = join();
  room.setMicrophone.mockRejectedValueOnce(new Error('refused'));
  await pass(0);
  expect(media().mediaErrorKind).toBe('noAccess');
  // The microphone is still off after the refusal, so this press tries to switch it on instead of
  // muting.
  await transport.toggleMic();
  expect(media().mediaErrorKind).toBeUndefined();
});

test('being replaced by another device starts no recovery', async () => {
  const { room, media } = join();
  await pass(0);
  room.drop(true);
  await pass(30_000);
  expect([media().movedElsewhere, room.isIn]).toEqual([true, false]);
});

test('the quality falls with the number of cameras, and is asked for once', async () => {
  const { room } = join();
  await pass(0);
  const asked: string[] = [];
  for (const sid of 'abcde') {
    room.cameras.push({ sid, setQuality: (quality) => asked.push(`${sid} ${quality}`) });
    room.events.onChange();
  }
  // The second camera lowers the first to medium, the third leaves both alone, the fourth lowers
  // them all, and the fifth is the only one asked in its round.
  expect(asked.join()).toBe('a high,a medium,b medium,c medium,a low,b low,c low,d low,e low');
});
