/** The phone's screen lock and biometrics, and the flag that keeps a window out of pictures. */
import * as LocalAuthentication from 'expo-local-authentication';
import { allowScreenCaptureAsync, preventScreenCaptureAsync } from 'expo-screen-capture';
import type { ScreenGuard } from './screenGuard.types';

const { SecurityLevel } = LocalAuthentication;

/**
 * Each wish has keys of its own, so that dropping one leaves the other in force. Every call takes a
 * new key: the library passes on only those, and a window that the system made anew (after a change
 * of text size, say) has to be told again.
 */
function keepOut(name: string) {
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
  },
  // Android has one flag for both: a window left out of the recents picture can't be captured either.
  privacy: { hideFromRecents: keepOut('recents'), secure: keepOut('secure') },
};
