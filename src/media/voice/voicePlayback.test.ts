import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as appLock from '#/lock/appLock';
import { chatApi } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { audio } from '#/platform/audio';
import type { PlaybackStatus } from '#/platform/audio.types';
import { cacheFiles } from '#/platform/cacheFiles';
import { createVoicePlayback, type Playback } from './voicePlayback';

let players: ReturnType<typeof fakePlayer>[];
let opened: Playback[];

/**
 * Play, pause and seek report back at once, within the call, so the playback's status handler runs
 * again inside its own calls.
 */
function fakePlayer(onStatus: (status: PlaybackStatus) => void) {
  const status = { isLoaded: true, playing: false, duration: 0, currentTime: 0 };
  // Changes add up in the one status object, so a duration reported once still holds for later
  // events.
  const report = (change: Partial<typeof status>, didJustFinish = false) =>
    onStatus({ ...Object.assign(status, change), didJustFinish });
  return {
    status,
    report,
    load: async () => {},
    play: () => report({ playing: true }),
    pause: () => report({ playing: false }),
    seekTo: (currentTime: number) => report({ currentTime }),
    setRate: vi.fn(),
    release: vi.fn(),
  };
}

beforeEach(() => {
  players = [];
  opened = [];
  // The app counts as active unless a test says otherwise; in the background a loaded voice
  // wouldn't start.
  vi.spyOn(appLife, 'state').mockReturnValue('active');
  vi.spyOn(appLife, 'onState').mockReturnValue(() => {});
  vi.spyOn(chatApi, 'isKept').mockResolvedValue(true);
  vi.spyOn(chatApi, 'mediaBytes').mockResolvedValue(Uint8Array.of(1));
  vi.spyOn(audio, 'createPlayer').mockImplementation((onStatus) => {
    players.push(fakePlayer(onStatus));
    return players.at(-1)!;
  });
});

afterEach(async () => {
  for (const playback of opened) playback.close();
  // Closing doesn't wait for the copy to be deleted, hence the polling.
  await vi.waitFor(async () => expect(await cacheFiles.list('cache')).toEqual([]));
  for (const { release } of players) expect(release).toHaveBeenCalledOnce();
});

function open() {
  const playback = createVoicePlayback('media', 'voice.m4a');
  opened.push(playback);
  const reaches = (state: object) =>
    vi.waitFor(() => expect(playback.state.get()).toMatchObject(state));
  return { ...playback, reaches };
}

test('a seek before the first play waits for the duration; the end rewinds', async () => {
  const voice = open();
  voice.setSpeed(2);
  // The seek already starts the load, so the toggle after it is ignored and one player is made.
  voice.seek(0.5);
  voice.toggle();
  await voice.reaches({ playing: true, progress: 0 });
  const [player] = players;
  player!.report({ duration: 8 });
  // The position waits as a fraction until a duration is known: 0.5 * 8 = 4 seconds.
  expect(player!.status.currentTime).toBe(4);
  expect(player!.setRate).toHaveBeenCalledWith(2);
  player!.report({ currentTime: 8 }, true);
  await voice.reaches({ playing: false, progress: 0 });
  expect(players).toHaveLength(1);
});

test('a failed copy can be tried again, and a second voice pauses the first', async () => {
  const [first, second] = [open(), open()];
  // Just the next read fails, so the second press gets its bytes.
  vi.mocked(chatApi.mediaBytes).mockRejectedValueOnce(new Error('offline'));
  first.toggle();
  await first.reaches({ phase: 'failed' });
  first.toggle();
  await first.reaches({ playing: true });
  second.toggle();
  await second.reaches({ playing: true });
  await first.reaches({ playing: false });
});

test('nothing plays when the row went away or the app was left during the copy', async () => {
  const [gone, left] = [open(), open()];
  gone.toggle();
  // Closing comes before the copy is ready, so this voice never gets a player. The other one does,
  // which makes the single player below.
  gone.close();
  left.toggle();
  vi.mocked(appLife.state).mockReturnValue('background');
  await left.reaches({ phase: 'loaded', playing: false });
  expect(players).toHaveLength(1);
});

test('with an app lock, leaving the app ends the player, and the next press goes on from there', async () => {
  // Zero still means that a lock is set; only null would let the player survive in the background.
  vi.spyOn(appLock, 'lockSeconds').mockReturnValue(0);
  const voice = open();
  voice.toggle();
  await voice.reaches({ playing: true });
  players[0]!.report({ duration: 8, currentTime: 2 });
  // Calls the listener that the playback registered once it had loaded.
  vi.mocked(appLife.onState).mock.lastCall![0]('background');
  expect(players[0]!.release).toHaveBeenCalled();
  await voice.reaches({ playing: false, progress: 0.25 });
  voice.toggle();
  await voice.reaches({ playing: true });
  players[1]!.report({ duration: 8 });
  // The stored progress is 2 / 8 = 0.25, which the new player turns back into 0.25 * 8 = 2
  // seconds.
  expect(players[1]!.status.currentTime).toBe(2);
});
