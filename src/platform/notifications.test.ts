/*
 * Checks against a fake library that the relay token changes only with the phone's own token, and
 * that fetching it leaves the library's automatic registration off.
 */
import { expect, test, vi } from 'vitest';

const phone = vi.hoisted(() => ({ token: 'one', keepsRelayUpToDate: false }));
vi.mock('expo-constants', () => ({ default: {} }));
vi.mock('expo-notifications', () => ({
  AndroidImportance: {},
  getDevicePushTokenAsync: async () => ({ type: 'android', data: phone.token }),
  async getExpoPushTokenAsync({ deviceId }: { deviceId: string }) {
    // The fake switches registration on here, so the last expectation holds only if `relayToken`
    // switches it off after this call, not before.
    phone.keepsRelayUpToDate = true;
    return { type: 'expo', data: `relay ${deviceId}` };
  },
  async setAutoServerRegistrationEnabledAsync(isOn: boolean) {
    phone.keepsRelayUpToDate = isOn;
  },
}));
const { notifications } =
  await vi.importActual<typeof import('./notifications')>('./notifications.ts');

test('a relay token ends with the token of the phone', async () => {
  const relayToken = async () => (await notifications!.relayToken()).token;
  const first = await relayToken();
  expect(first).toMatch(/^relay [\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/);
  expect(await relayToken()).toBe(first);
  phone.token = 'two';
  expect(await relayToken()).not.toBe(first);
  expect(phone.keepsRelayUpToDate).toBe(false);
});
