/*
 * Runs the functions of the app lock against a fake of the phone's user check and privacy calls.
 * The fake records each secure call and each question, and the tests read these records.
 */
import { expect, test, vi } from 'vitest';
import type { ScreenGuard, UserCheck } from '#/platform/screenGuard.types';
import { biometricAvailable, holdSecure, verifyBiometric, verifyDevice } from './appLock';

/**
 * Vitest moves `vi.mock` above the imports, so the records its factory uses must be hoisted too.
 */
const phone = vi.hoisted(() => ({
  secure: [] as boolean[],
  asked: [] as Parameters<UserCheck['ask']>[0][],
}));
vi.mock('#/platform/screenGuard', () => {
  const screenGuard: ScreenGuard = {
    userCheck: {
      available: async () => true,
      // A rejection must come out of `biometricAvailable` as false, not as an error.
      biometric: () => Promise.reject(new Error('no sensor')),
      async ask(question) {
        phone.asked.push(question);
        return true;
      },
      cancel: async () => {},
    },
    privacy: {
      hideFromRecents: async () => {},
      async secure(on) {
        phone.secure.push(on);
      },
    },
  };
  return { screenGuard };
});

test('the window stays secure until the last screen releases it', () => {
  const [first, second] = [holdSecure(), holdSecure()];
  first();
  // Releasing the same hold twice must count once, or the second screen would lose its protection.
  first();
  expect(phone.secure).not.toContain(false);
  second();
  expect(phone.secure.at(-1)).toBe(false);
});

test('only the check of the device offers its screen lock', async () => {
  expect(await biometricAvailable()).toBe(false);
  expect([await verifyBiometric(), await verifyDevice()]).toEqual([true, true]);
  expect(phone.asked.map(({ screenLock }) => screenLock !== undefined)).toEqual([false, true]);
});
