/**
 * Decides when leaving the app locks it. System prompts and the floating call window also change
 * the app's state, and neither counts as leaving or returning.
 */
import type { AppLife } from '#/platform/appLife.types';

export interface AbsenceOptions {
  appLife: Pick<AppLife, 'onState'>;
  /** How long the user may be away; null while the lock is off. */
  seconds(): number | null;
  lock(): void;
  /** The app has its full window again, possibly with a prompt still open. */
  onForeground(): void;
  /** The user is back. Called before the time away is checked. */
  onReturn(): void;
}

/** With time-out 0, the time that a failed prompt may keep the app in the background. */
const PROMPT_GRACE_SECONDS = 60;
const FLOATING_CHECK_MS = 200;

export function watchAbsence({ appLife, seconds, lock, onForeground, onReturn }: AbsenceOptions) {
  let awaySince: number | undefined;
  let isAway = false;
  let isPrompting = false;
  let leftWhilePrompting: number | undefined;
  let isFloating = () => false;
  let floatingCheck: ReturnType<typeof setTimeout> | undefined;

  function leave(at = Date.now()) {
    awaySince ??= at;
    if (seconds() === 0) lock();
  }

  function comeBack() {
    onReturn();
    const [left, limit] = [awaySince, seconds()];
    awaySince = undefined;
    if (limit !== null && left !== undefined) lockIfAwayFor(limit, left);
  }

  function lockIfAwayFor(limitSeconds: number, left: number) {
    const awayMs = Date.now() - left;
    // A negative time means that the clock was set back, possibly to bypass the lock.
    if (awayMs >= 0 && awayMs < limitSeconds * 1000) return;
    lock();
  }

  /** The user may really have left during a prompt, and only a success proves that they are back. */
  function afterFailedPrompt(left: number) {
    if (seconds() === null) return;
    if (isAway) leave(left);
    else lockIfAwayFor(seconds() || PROMPT_GRACE_SECONDS, left);
  }

  /**
   * A floating window doesn't count as a return. No further event reports that it has become the
   * full window, and the probe can lag behind the event, so the probe is polled until it says no.
   */
  function onActive() {
    clearTimeout(floatingCheck);
    if (isFloating()) {
      floatingCheck = setTimeout(onActive, FLOATING_CHECK_MS);
      return;
    }
    isAway = false;
    onForeground();
    if (!isPrompting) comeBack();
  }

  appLife.onState((state) => {
    if (state === 'active') onActive();
    else if (state === 'background') {
      clearTimeout(floatingCheck);
      isAway = true;
      if (isPrompting) leftWhilePrompting ??= Date.now();
      else if (seconds() !== null) leave();
    }
  });

  return {
    isFloating: () => isFloating(),
    setFloatingProbe(probe: () => boolean) {
      isFloating = probe;
    },
    /** System prompts briefly send the app to the background, which must not lock it. */
    async prompt(ask: () => Promise<boolean>): Promise<boolean> {
      if (isPrompting) return false;
      isPrompting = true;
      // A prompt that can't be shown counts as failed.
      const isPassed = await ask().catch(() => false);
      const left = leftWhilePrompting;
      isPrompting = false;
      leftWhilePrompting = undefined;
      if (!isPassed && left !== undefined) afterFailedPrompt(left);
      return isPassed;
    },
  };
}
