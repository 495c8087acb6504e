/** expo-local-authentication: a phone with a fingerprint reader. */
import { standIn } from '../harness/standIn';

const SECURITY_LEVEL = { none: 0, strongBiometric: 3 };

export const localAuthentication = standIn({
  state: () => ({ isEnrolled: true, passes: true }),
  install: (_host, state) => ({
    expo: {
      ExpoLocalAuthentication: {
        hasHardwareAsync: async () => true,
        isEnrolledAsync: async () => state.isEnrolled,
        getEnrolledLevelAsync: async () =>
          state.isEnrolled ? SECURITY_LEVEL.strongBiometric : SECURITY_LEVEL.none,
        authenticateAsync: async () =>
          state.passes ? { success: true } : { success: false, error: 'user_cancel' },
      },
    },
  }),
});
