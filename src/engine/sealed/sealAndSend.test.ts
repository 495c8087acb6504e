/*
 * Runs sealAndSend against a fake server that refuses posts with given device lists, and records
 * which devices each post covered. The helper run starts the send at once and returns its promise
 * with the records, so a test can await the result first and then compare the posts. The cases
 * cover a changed list, a repeated one, a missing session and an unknown user.
 */
import { expect, test, vi } from 'vitest';
import { ApiError } from '#/base/errors';
import { E2EEError } from '#/crypto/E2EEError';
import type { DeviceRef, E2EE, SealedCopy } from '#/crypto/types';
import { NotSynced } from '#/engine/chatErrors';
import { sealAndSend } from './sealAndSend';

const phone = { userId: 'budi', deviceId: 'phone' };
const tablet = { userId: 'budi', deviceId: 'tablet' };
const stranger = { userId: 'eve', deviceId: 'phone' };

function changed(devices: DeviceRef[]) {
  return Object.assign(new ApiError(409, 'devices_changed', ''), { devices });
}

/** Refuses each post with the next of these device lists, then accepts. */
function run(refusals: DeviceRef[][], firstSeal?: Error) {
  // The first attempt passes no device list, so the default stands for the devices known locally:
  // just the phone.
  const seal = vi.fn(async (_: string, __: string[], devices: DeviceRef[] = [phone]) => {
    // The mock records a call before it runs the body, so the length is already 1 during the first
    // call.
    if (firstSeal && seal.mock.calls.length === 1) throw firstSeal;
    return devices.map((device) => ({ ...device, body: 'sealed' }));
  });
  const ensureRegistered = vi.fn(async () => {});
  const posted: string[][] = [];
  const post = async (copies: SealedCopy[]) => {
    posted.push(copies.map(({ deviceId }) => deviceId));
    const devices = refusals.shift();
    if (devices) throw changed(devices);
    return 'accepted';
  };
  const enc = { seal, ensureRegistered } as unknown as E2EE;
  const options = { enc, userIds: ['ani', 'budi'], text: 'hi', post, check: () => {} };
  return { result: sealAndSend(options), posted, ensureRegistered };
}

test('seals again for exactly the devices that the server names', async () => {
  const { result, posted } = run([[phone, tablet]]);
  expect(await result).toBe('accepted');
  expect(posted).toEqual([['phone'], ['phone', 'tablet']]);
});

test('registers once when the same list comes back, and gives up after four posts', async () => {
  // The first refusal has no earlier list to compare with. The second names the phone again, which
  // triggers the one registration. The third and fourth only seal again, and then the loop ends
  // with its own error.
  const { result, posted, ensureRegistered } = run([[phone], [phone], [phone], [phone]]);
  await expect(result).rejects.toMatchObject({ status: 409, code: 'devices_changed' });
  expect(posted).toHaveLength(4);
  expect(ensureRegistered).toHaveBeenCalledTimes(1);
});

test('a device that signed out does not stop a message: the server names the others', async () => {
  const { result, posted } = run([[tablet]], new E2EEError('no_session', ''));
  expect(await result).toBe('accepted');
  // The failed seal becomes a post with no copies. Its refusal names the tablet, and the second
  // post covers just that.
  expect(posted).toEqual([[], ['tablet']]);
});

test('never seals for a user who is not a known member', async () => {
  const { result, posted } = run([[phone, stranger]]);
  await expect(result).rejects.toBeInstanceOf(NotSynced);
  // The refusal is rejected by user id before anything is sealed again, so no second post follows.
  expect(posted).toHaveLength(1);
});
