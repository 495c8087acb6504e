import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { E2EE } from '#/crypto/types';
import type { LocalStore } from '#/store/types';
import { createAccount } from './accountObjects';

const deviceId = vi.fn<() => Promise<string>>();
const wipe = vi.fn<() => Promise<void>>();

const account = () =>
  createAccount({
    openStore: (userId) => ({ userId, wipe }) as unknown as LocalStore,
    deviceId,
    // Returns a new object on each call, so keys made again are equal to the old ones but not the
    // same.
    makeKeys: (userId, device) => ({ of: `${userId} on ${device}` }) as unknown as E2EE,
    sealExisting: async () => {},
  });

beforeEach(() => {
  vi.useFakeTimers();
  deviceId.mockReset().mockResolvedValue('d1');
  wipe.mockReset().mockResolvedValue();
});
afterEach(() => {
  vi.useRealTimers();
});

test('keys come as soon as the device id can be read, and never for an account that left', async () => {
  // The reads at 0 and 5000 ms fail and the one at 10000 ms succeeds, so at 9999 ms there are
  // still no keys.
  deviceId.mockRejectedValueOnce(new Error('no answer')).mockRejectedValueOnce(new Error('no'));
  const { objects, enter } = account();
  enter('ani');
  expect(objects.get()).toMatchObject({ userId: 'ani', local: { userId: 'ani' } });
  await vi.advanceTimersByTimeAsync(9999);
  expect(objects.get().e2ee).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1);
  expect(objects.get().e2ee).toEqual({ of: 'ani on d1' });

  let answer = (_id: string) => {};
  deviceId.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  enter('budi');
  enter();
  // The id for 'budi' arrives after nobody is signed in any more, and must not bring any keys
  // back.
  answer('d1');
  await vi.advanceTimersByTimeAsync(0);
  expect(objects.get()).toEqual({});
});

test.each([{ fails: false }, { fails: true }])(
  'after a wipe the keys are new at once (the wipe fails: $fails)',
  async ({ fails }) => {
    const { objects, enter, wipe: wipeAccount } = account();
    enter('ani');
    await vi.advanceTimersByTimeAsync(0);
    const { e2ee } = objects.get();
    if (fails) wipe.mockRejectedValue(new Error('disk'));
    const clearRows = vi.fn(async () => {});
    const outcome = await wipeAccount(clearRows).then(
      () => 'done',
      () => 'failed',
    );
    expect(outcome).toBe(fails ? 'failed' : 'done');
    expect(clearRows).toHaveBeenCalledBefore(wipe);
    // Equal, because user and device are unchanged, yet another object: the keys were made again
    // even if the wipe failed.
    expect(objects.get().e2ee).toEqual(e2ee);
    expect(objects.get().e2ee).not.toBe(e2ee);
  },
);

test('a wipe while the device id is still being read makes the keys only once', async () => {
  const { objects, enter, wipe: wipeAccount } = account();
  const answers: ((id: string) => void)[] = [];
  deviceId.mockImplementation(() => new Promise((resolve) => void answers.push(resolve)));
  enter('ani');
  const wiped = wipeAccount(async () => {});
  // One read comes from entering and one from the wipe. Both are open at this point.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The older read has been overtaken by the wipe's, so its answer is ignored and the second one
  // makes the keys.
  answers[0]!('d1');
  await vi.advanceTimersByTimeAsync(0);
  expect(objects.get().e2ee).toBeUndefined();
  answers[1]!('d1');
  await wiped;
  expect(objects.get().e2ee).toEqual({ of: 'ani on d1' });
});
