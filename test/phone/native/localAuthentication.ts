/** expo-local-authentication: a phone with a fingerprint reader. */
import { standIn } from '../harness/standIn';

const SECURITY_LEVEL = { none: 0, strongBiometric: 3 };

export const localAuthentication = standIn({
  // `passes` is a promise while the system's prompt is to stay open.
  state: () => ({ isEnrolled: true, passes: true as boolean | Promise<boolean> }),
  install: (_host, state) => ({
    expo: {
      ExpoLocalAuthentication: {
        hasHardwareAsync: async () => true,
        isEnrolledAsync: async () => state.isEnrolled,
        getEnrolledLevelAsync: async () =>
          state.isEnrolled ? SECURITY_LEVEL.strongBiometric : SECURITY_LEVEL.none,
        authenticateAsync: async () =>
          (await state.passes) ? { success: true } : { success: false, error: 'user_cancel' },
      },
    },
  }),
});
