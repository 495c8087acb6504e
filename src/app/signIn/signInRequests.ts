/**
 * Runs the requests of the sign-in, one at a time, and shows why one failed. If the user goes back
 * meanwhile, the failure belongs to a step that is no longer shown, and is dropped.
 */
import { ApiError } from '#/base/errors';
import type { ScreenState } from './signInState';
import { failureMessage } from './signInTexts';

export function createSignInRequests(screen: ScreenState) {
  let timesBack = 0;

  return {
    /** Does nothing while another request runs. */
    async run(work: (hasGoneBack: () => boolean) => Promise<void>, explain = failureMessage) {
      if (screen.get().isBusy) return;
      const before = timesBack;
      const hasGoneBack = () => timesBack !== before;
      screen.put({ isBusy: true, message: undefined });
      try {
        await work(hasGoneBack);
        screen.put({ offersDemo: false });
      } catch (error) {
        const offersDemo = error instanceof ApiError && error.code === 'auth_not_configured';
        if (!hasGoneBack()) screen.put({ offersDemo, message: explain(error, screen.get()) });
      }
      screen.put({ isBusy: false });
    },
    /** The user went back to the first step. */
    wentBack() {
      timesBack += 1;
    },
  };
}
