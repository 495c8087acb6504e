/*
 * Checks the wording of the sign-in notice, and then the watch itself with a fake clock and a
 * stubbed `appLife.onState`. The test plays the return to the app by calling the captured
 * listener, and counts how often the fresh sign-ins are asked for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DeviceSession } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { dialogs } from '#/ui/overlays/dialogs';
import { signInText, watchSignIns } from './signInWatch';

const session = (device: string): DeviceSession => ({ id: device, device, current: false });

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Four names are still listed in full; a fifth becomes an ellipsis, though the count says 5.
test.each([
  { devices: ['Pixel'], said: 'your account: Pixel. Not you?' },
  { devices: [''], said: 'your account: Unnamed device. Not you?' },
  { devices: ['A', 'B', 'C', 'D'], said: '4 new devices signed in to your account: A, B, C, D. ' },
  {
    devices: ['A', 'B', 'C', 'D', 'E'],
    said: '5 new devices signed in to your account: A, B, C, D…. ',
  },
])('$devices', ({ devices, said }) => {
  expect(signInText(devices.map(session))).toContain(said);
});

test('a new device is told of, with the way to where it can be signed out; one look a minute', async () => {
  vi.useFakeTimers();
  let comeBack = () => {};
  vi.spyOn(appLife, 'onState').mockImplementation((listener) => {
    comeBack = () => listener('active');
    return () => {};
  });
  const unwatch = dialogs.watch(() => {});
  const showDevices = vi.fn();
  const fresh = vi.fn(async () => [session('Pixel')]);
  watchSignIns(fresh, showDevices);
  // One millisecond short of the gap, which began with the check that `watchSignIns` makes at
  // once. Advancing the clock also lets that check's promise settle, so its dialog is there.
  await vi.advanceTimersByTimeAsync(59_999);
  const dialog = dialogs.first()!;
  expect(dialog.title).toBe('New sign-in');
  // The last button leads to the devices; the one before it only puts the notice off.
  dialog.buttons.at(-1)!.onPress!();
  expect(showDevices).toHaveBeenCalledOnce();
  dialogs.close(dialog.id);

  fresh.mockResolvedValue([]);
  comeBack();
  expect(fresh).toHaveBeenCalledTimes(1);
  // Completes the 60,000 ms, so the next return asks again.
  await vi.advanceTimersByTimeAsync(1);
  comeBack();
  expect(fresh).toHaveBeenCalledTimes(2);
  unwatch();
});
