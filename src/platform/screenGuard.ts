/** The phone's screen lock and biometrics, and the window flag that blocks screenshots. */
import * as LocalAuthentication from 'expo-local-authentication';
import { allowScreenCaptureAsync, preventScreenCaptureAsync } from 'expo-screen-capture';
import type { ScreenGuard } from './screenGuard.types';

const { SecurityLevel } = LocalAuthentication;

/**
 * The library keeps the flag set while any key is registered, so each purpose has its own keys.
 * Every call uses a new key, because the library ignores known ones and a recreated activity (after
 * a change of text size, say) needs the flag again.
 */
function captureBlocker(name: string) {
  let turn = 0;
  return async (on: boolean) => {
    const before = `${name}${turn}`;
    turn += 1;
    try {
      if (on) await preventScreenCaptureAsync(`${name}${turn}`);
    } finally {
      await allowScreenCaptureAsync(before);
    }
  };
}

export const screenGuard: ScreenGuard = {
  userCheck: {
    available: async () =>
      (await LocalAuthentication.getEnrolledLevelAsync()) !== SecurityLevel.NONE,
    biometric: async () =>
      (await LocalAuthentication.hasHardwareAsync()) &&
      (await LocalAuthentication.isEnrolledAsync()),
    async ask({ message, cancel, screenLock }) {
      const answer = await LocalAuthentication.authenticateAsync({
        promptMessage: message,
        cancelLabel: cancel,
        disableDeviceFallback: screenLock === undefined,
        ...(screenLock !== undefined && { fallbackLabel: screenLock }),
      });
      return answer.success;
    },
    cancel: LocalAuthentication.cancelAuthenticate,
  },
  // Android has one flag for both: a window left out of the recents picture can't be captured either.
  privacy: { hideFromRecents: captureBlocker('recents'), secure: captureBlocker('secure') },
};
