/*
 * Checks the recorder with a simulated microphone and simulated time. The tests overlap start,
 * finish, cancel and close, because a later call has to overtake an earlier one. After each test
 * the microphone must be free and no timer may be left; the tests themselves look at the cache.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cacheFiles } from '#/platform/cacheFiles';
import { permissions } from '#/platform/permissions';
import { type FakeMicrophone, fakeMicrophone } from '#test/fakeMicrophone';
import { voiceFailure } from './microphone';
import { createVoiceRecorder } from './voiceRecorder';

const cached = async () => (await cacheFiles.list('cache')).map(({ name }) => name);
let microphone: FakeMicrophone;

beforeEach(() => {
  vi.useFakeTimers();
  microphone = fakeMicrophone();
});

afterEach(async () => {
  expect(microphone.open).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  await cacheFiles.remove('cache');
});

test('two starts at once make one recording, whose clip keeps the fraction', async () => {
  const recorder = createVoiceRecorder();
  // The second call gets the promise of the first, so both report the same success.
  expect(await Promise.all([recorder.start(), recorder.start()])).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(2400);
  // The last tick came at 2000 ms and shows 2, while the clip's length is taken from the clock at
  // the finish: 2.4.
  expect(recorder.seconds.get()).toBe(2);
  const clip = await recorder.finish();
  expect(clip).toMatchObject({ seconds: 2.4, body: { size: 1 } });
  expect(await cached()).toEqual([clip?.body.name]);
});

test('a cancel during the start, a close during the finish and silence leave nothing', async () => {
  const recorder = createVoiceRecorder();
  const { close } = recorder;
  // The cancel arrives while the start is preparing, so the start finds itself overtaken and gives
  // the microphone back.
  microphone.onPrepare = () => void recorder.cancel();
  expect(await recorder.start()).toBe(false);

  // Without sound the file has size 0, which the finish deletes instead of returning.
  Object.assign(microphone, { onPrepare: undefined, sound: new Uint8Array(0) });
  await recorder.start();
  expect(await recorder.finish()).toBeNull();

  microphone.sound = Uint8Array.of(1);
  await recorder.start();
  const finishing = recorder.finish();
  // Closing overtakes the finish under way, so its recording is deleted, and later starts are
  // refused.
  close();
  expect(await finishing).toBeNull();
  expect(await recorder.start()).toBe(false);
  expect(await cached()).toEqual([]);
});

test('a failed start says why', async () => {
  microphone.onPrepare = () => {
    throw Object.assign(new Error('in\nuse'), { code: 'E_BUSY' });
  };
  expect(await createVoiceRecorder().start()).toBe(false);
  // The line break becomes a space, because the reason is shown on one line.
  expect(voiceFailure()).toBe('E_BUSY: in use');
  // The start fails before a recorder is made. This error has no code, so the message stands
  // alone.
  vi.spyOn(permissions, 'read').mockResolvedValue('undetermined');
  expect(await createVoiceRecorder().start()).toBe(false);
  expect(voiceFailure()).toBe('permission');
  expect(await cached()).toEqual([]);
});
