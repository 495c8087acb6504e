/** expo-local-authentication: a phone with a fingerprint reader. */
import { standIn } from '../harness/standIn';

const SECURITY_LEVEL = { none: 0, strongBiometric: 3 };

type Result = { success: true } | { success: false; error: 'user_cancel' | 'app_cancel' };

export const localAuthentication = standIn({
  // `passes` is a promise while the system's prompt is to stay open.
  state: () => ({ isEnrolled: true, passes: true as boolean | Promise<boolean> }),
  install(_host, state) {
    /** Answers the open prompt. Until then the library refuses all others. */
    let answer: ((result: Result) => void) | undefined;
    async function authenticateAsync(): Promise<Result> {
      if (answer) return { success: false, error: 'app_cancel' };
      const cancelled = new Promise<Result>((resolve) => {
        answer = resolve;
      });
      const isPassed = Promise.resolve(state.passes);
      const answered = isPassed.then<Result>((passed) =>
        passed ? { success: true } : { success: false, error: 'user_cancel' },
      );
      return Promise.race([answered, cancelled]).finally(() => {
        answer = undefined;
      });
    }
    return {
      expo: {
        ExpoLocalAuthentication: {
          hasHardwareAsync: async () => true,
          isEnrolledAsync: async () => state.isEnrolled,
          getEnrolledLevelAsync: async () =>
            state.isEnrolled ? SECURITY_LEVEL.strongBiometric : SECURITY_LEVEL.none,
          authenticateAsync,
          cancelAuthenticate: async () => answer?.({ success: false, error: 'user_cancel' }),
        },
      },
    };
  },
});
