/**
 * Pauses syncing while the app is in the background, unless a call is active. It doesn't resume it:
 * the shell does that on every return to the foreground.
 */
import type { AppState } from '#/platform/appLife.types';

export interface AwayGate {
  /** Call this whenever the app state changes or a call begins or ends. */
  update(state: AppState, isInCall: boolean): void;
}

/** How long the ended-call screen stays while the app is in front. */
export const END_SCREEN_MS = 5000;

export const endScreenWait = (state: AppState) => (state === 'background' ? 0 : END_SCREEN_MS);

export function createAwayGate(live: { pause(): void; resume(): void }): AwayGate {
  let hasPaused = false;
  return {
    update(state, isInCall) {
      const wasPaused = hasPaused;
      if (isInCall || state === 'active') hasPaused = false;
      else if (state === 'background') hasPaused = true;
      if (isInCall && wasPaused) live.resume();
      if (hasPaused && !wasPaused) live.pause();
    },
  };
}
