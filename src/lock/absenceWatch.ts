/**
 * Decides when the user has left the app, and whether it locks. Android reports every pause as
 * "background", also when a question of the system covers the app, or when the app shrinks into the
 * floating window of a call. Neither counts as leaving or returning.
 */
import type { AppLife } from '#/platform/appLife.types';
import type { FloatingWindow } from '#/platform/calls/floatingWindow.types';
import { createOpenQuestions } from './openQuestions';

export interface AbsenceOptions {
  appLife: Pick<AppLife, 'onState'>;
  floatingWindow: Pick<FloatingWindow, 'isPipEnabled' | 'onPipDisabled' | 'isInPip'> | null;
  /** How long the user may be away; null while the lock is off. */
  seconds(): number | null;
  lock(): void;
  /** True from leaving until the return has been judged. */
  setAway(isAway: boolean): void;
  /** The app has its full window again, possibly with a prompt still open. */
  onForeground(): void;
  /** The user is back. Called before the time away is checked. */
  onReturn(): void;
  /** Closes the unlock prompt. The library refuses all further ones until the last has ended. */
  cancelPrompt(): void;
}

interface Moment {
  clockTime: number;
  /** On the clock that can't be set. It stands still while the phone sleeps. */
  runningTime: number;
}

interface Departure extends Moment {
  isForQuestion: boolean;
}

/** With time-out 0, the time that a question may keep the app in the background. */
const QUESTION_SECONDS = 60;
/** Android answers an unlock prompt right before or after the return, or has lost it. */
const ANSWER_MS = 1000;
const FLOATING_CHECK_MS = 200;
/** The floating window reports itself only after its animation. */
const FLOATING_STARTS_MS = 2200;

const thisMoment = (): Moment => ({ clockTime: Date.now(), runningTime: performance.now() });

function msSince({ clockTime, runningTime }: Moment): number {
  const byClock = Date.now() - clockTime;
  // A negative time means that the clock was set back, possibly to bypass the lock.
  return byClock < 0 ? Infinity : Math.max(byClock, performance.now() - runningTime);
}

export function watchAbsence(options: AbsenceOptions) {
  const { appLife, floatingWindow, seconds, lock, setAway, onForeground, onReturn, cancelPrompt } =
    options;
  let departure: Departure | undefined;
  let isInFront = true;
  /** Ends the open unlock prompt as failed. */
  let failPrompt: (() => void) | undefined;
  let lossTimer: ReturnType<typeof setTimeout> | undefined;
  let afterReturn: (() => void) | undefined;
  const questions = createOpenQuestions();
  /** While a floating window keeps the app open, this looks at it again. */
  let lookAgain: (() => void) | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Replaces the planned look. */
  function planLook(next: typeof lookAgain) {
    clearTimeout(timer);
    lookAgain = next;
    timer = next && setTimeout(next, FLOATING_CHECK_MS);
  }

  /** The window stays open after its call has ended, but the app then counts as left. */
  const isFloating = () => !!floatingWindow?.isPipEnabled() && floatingWindow.isInPip();

  /** The user is away for another reason, so they get none of the time that a question may take. */
  function endQuestionTime() {
    departure = departure && { ...departure, isForQuestion: false };
  }

  /** The app counts as left unless a floating window shows a call, or may still appear. */
  function leave(startedAt = performance.now()) {
    // Android has reported the return, but not yet that the window fills the screen.
    if (lookAgain === onActive) return;
    const mayStart =
      floatingWindow?.isPipEnabled() && performance.now() - startedAt < FLOATING_STARTS_MS;
    if (isFloating() || !mayStart) endQuestionTime();
    if (isFloating() || mayStart) return planLook(() => leave(startedAt));
    planLook(undefined);
    setAway(true);
    if (seconds() === 0) lock();
  }

  function wasAwayTooLong() {
    const limit = seconds();
    if (!departure || limit === null) return false;
    const allowedSeconds = departure.isForQuestion ? limit || QUESTION_SECONDS : limit;
    return msSince(departure) >= allowedSeconds * 1000;
  }

  function comeBack() {
    onReturn();
    if (wasAwayTooLong()) lock();
    departure = undefined;
    setAway(false);
  }

  /** Android drops a prompt without an answer if the app is left just then. */
  function onPromptLost() {
    endQuestionTime();
    failPrompt?.();
  }

  /**
   * Whether an unlock prompt that has passed is followed by the return. Otherwise the user passed it
   * while leaving, and the next person to return may be somebody else.
   */
  async function isReturning() {
    if (isInFront) return true;
    const passedAt = thisMoment();
    await new Promise<void>((resolve) => {
      afterReturn = resolve;
    });
    if (msSince(passedAt) < ANSWER_MS) return true;
    endQuestionTime();
    return false;
  }

  /** No event reports that a floating window fills the screen again, so it is polled until then. */
  function onActive() {
    if (isFloating()) {
      endQuestionTime();
      return planLook(onActive);
    }
    planLook(undefined);
    isInFront = true;
    afterReturn?.();
    questions.onReturn();
    onForeground();
    if (!failPrompt) return comeBack();
    // The answer decides whether the app locks. Until then it may be in somebody else's hands.
    if (wasAwayTooLong()) setAway(true);
    clearTimeout(lossTimer);
    lossTimer = setTimeout(onPromptLost, ANSWER_MS);
  }

  function onBackground() {
    planLook(undefined);
    clearTimeout(lossTimer);
    isInFront = false;
    const isForQuestion = failPrompt !== undefined || questions.onPause();
    departure ??= { ...thisMoment(), isForQuestion };
    if (!isForQuestion) leave();
  }

  // When a call ends in the background, the phone's timers stop with it.
  floatingWindow?.onPipDisabled(() => lookAgain?.());
  appLife.onState((state) => {
    if (state === 'active') onActive();
    else if (state === 'background') onBackground();
  });

  return {
    isFloating,
    /** Runs a permission request. Several may overlap. */
    async duringQuestion<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
      try {
        return await questions.run(ask);
      } finally {
        // Android answers after the return, so this pause has another reason.
        if (!isInFront && !failPrompt && !questions.areOpen()) leave();
      }
    },
    /** Runs an unlock prompt, one at a time. Only a success proves that the user is back. */
    async prompt(ask: () => Promise<boolean>): Promise<boolean> {
      if (failPrompt) return false;
      const failed = new Promise<boolean>((resolve) => {
        failPrompt = () => {
          resolve(false);
          cancelPrompt();
        };
      });
      // A prompt that can't be shown counts as failed.
      const answer = ask().then((isPassed) => isPassed && isReturning());
      const isPassed = await Promise.race([answer.catch(() => false), failed]);
      clearTimeout(lossTimer);
      failPrompt = undefined;
      if (isPassed) {
        departure = undefined;
        setAway(false);
      } else if (isInFront) comeBack();
      else leave();
      return isPassed;
    },
    /** The user has unlocked the app in another way, so an open prompt is lost. */
    endPrompt(): void {
      if (isInFront) departure = undefined;
      failPrompt?.();
    },
  };
}
