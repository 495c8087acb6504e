/**
 * Whether the app is locked. It counts as locked until the setting has been read, so that an
 * unresponsive secure store can't unlock it.
 */
import { createListeners } from '#/base/listeners';
import type { AppLife } from '#/platform/appLife.types';

export interface LockStorage {
  /** Null when the lock is off. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  /** Deletes the setting and the PIN. */
  forget(): Promise<void>;
}

export interface LockOptions {
  storage: LockStorage;
  appLife: Pick<AppLife, 'onState'>;
  /** Hides or shows the app's thumbnail in the list of recent apps. */
  hideRecentsPicture(hidden: boolean): void;
}

export type LockReading = 'unread' | 'on' | 'off';

const READ_MS = 3_000;
const RETRY_MS = 1_000;
/** With time-out 0, the time that a failed prompt may keep the app in the background. */
const PROMPT_GRACE_SECONDS = 60;
const FLOATING_CHECK_MS = 200;
const FAILED = Symbol('failed');
type Reading = string | null | typeof FAILED;

/**
 * An empty string means that the lock is off. Parsed as the number 0, it would lock the user out.
 */
function secondsOf(text: string | null): number | null {
  const seconds = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(seconds) && seconds >= 0 ? seconds : null;
}

const after = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function createLockState({ storage, appLife, hideRecentsPicture }: LockOptions) {
  const listeners = createListeners();
  /** Null while the lock is off. */
  let seconds: number | null = null;
  let isLocked = false;
  let isUnread = false;
  /** Incremented whenever the app locks, which invalidates questions that were asked earlier. */
  let stamp = 0;
  /** Incremented by every operation that sets the state, so that older reads are ignored. */
  let generation = 0;
  let awaySince: number | undefined;
  let isPrompting = false;
  let leftWhilePrompting: number | undefined;
  let isAway = false;
  let isFloating = () => false;
  let floatingCheck: ReturnType<typeof setTimeout> | undefined;

  const readingNow = (): LockReading => (isUnread ? 'unread' : seconds === null ? 'off' : 'on');
  const isGuarded = () => isUnread || seconds !== null;

  function lock() {
    if (isLocked) return;
    isLocked = true;
    stamp += 1;
  }

  const read = (): Promise<Reading> => storage.read().catch(() => FAILED);
  const readInTime = (): Promise<Reading> =>
    Promise.race([read(), after(READ_MS).then((): Reading => FAILED)]);

  function settle(value: Reading, begunIn: number, begunAtStamp: number): LockReading {
    if (begunIn !== generation) return readingNow();
    if (value === FAILED) {
      isUnread = true;
      lock();
    } else {
      const isOnlyUnread = isUnread && isLocked && stamp === begunAtStamp;
      isUnread = false;
      seconds = secondsOf(value);
      if (seconds !== null) lock();
      else if (isOnlyUnread) isLocked = false;
    }
    hideRecentsPicture(isGuarded());
    listeners.notify();
    return readingNow();
  }

  /**
   * The user unlocked the app while the setting was unreadable. It is read again on the next
   * return.
   */
  async function settleLate() {
    const begunIn = generation;
    const value = await readInTime();
    if (value === FAILED || begunIn !== generation || !isUnread) return;
    isUnread = false;
    seconds = secondsOf(value);
    if (seconds !== null) lock();
    hideRecentsPicture(isGuarded());
    listeners.notify();
  }

  function leave(at = Date.now()) {
    awaySince ??= at;
    if (seconds !== 0) return;
    lock();
    listeners.notify();
  }

  function comeBack() {
    if (isUnread && !isLocked) void settleLate();
    const left = awaySince;
    awaySince = undefined;
    if (seconds !== null && left !== undefined) lockIfAwayFor(seconds, left);
  }

  function lockIfAwayFor(limitSeconds: number, left: number) {
    const awayMs = Date.now() - left;
    // A negative time means that the clock was set back, possibly to bypass the lock.
    if (awayMs >= 0 && awayMs < limitSeconds * 1000) return;
    lock();
    listeners.notify();
  }

  /** The user may really have left during a prompt, and only a success proves that they are back. */
  function afterFailedPrompt(left: number) {
    if (seconds === null) return;
    if (isAway) leave(left);
    else lockIfAwayFor(seconds || PROMPT_GRACE_SECONDS, left);
  }

  /**
   * A floating window doesn't count as a return. No further event reports that it has become the
   * full window, and the probe can lag behind the event, so the probe is asked until it says no.
   */
  function onActive() {
    clearTimeout(floatingCheck);
    if (isFloating()) {
      floatingCheck = setTimeout(onActive, FLOATING_CHECK_MS);
      return;
    }
    isAway = false;
    hideRecentsPicture(isGuarded());
    if (!isPrompting) comeBack();
  }

  appLife.onState((state) => {
    if (state === 'active') onActive();
    else if (state === 'background') {
      clearTimeout(floatingCheck);
      isAway = true;
      if (isPrompting) leftWhilePrompting ??= Date.now();
      else if (seconds !== null) leave();
    }
  });

  return {
    subscribe: listeners.subscribe,
    isLocked: () => isLocked,
    seconds: () => seconds,
    isUnread: () => isUnread,
    stamp: () => stamp,
    isFloating: () => isFloating(),
    setFloatingProbe(probe: () => boolean) {
      isFloating = probe;
    },
    /** For opening another app after slow work, because that app would cover the lock screen. */
    whenUnlocked: () =>
      new Promise<void>((resolve) => {
        if (!isLocked) return resolve();
        const off = listeners.subscribe(() => {
          if (isLocked) return;
          off();
          resolve();
        });
      }),

    /** Settles within three seconds; a later answer still counts. */
    async init(): Promise<void> {
      generation += 1;
      const begunIn = generation;
      isUnread = true;
      lock();
      hideRecentsPicture(true);
      listeners.notify();
      const begunAtStamp = stamp;
      const reading = read().then(async (value) => {
        if (value !== FAILED) return value;
        await after(RETRY_MS);
        return begunIn === generation ? read() : FAILED;
      });
      const settled = reading.then((value) => void settle(value, begunIn, begunAtStamp));
      await Promise.race([settled, after(READ_MS)]);
    },
    async readAgain(): Promise<LockReading> {
      generation += 1;
      const begunIn = generation;
      const begunAtStamp = stamp;
      return settle(await readInTime(), begunIn, begunAtStamp);
    },
    /**
     * Null turns the lock off. Resolves to false if saving failed or a newer change replaced this
     * one.
     */
    async set(next: number | null): Promise<boolean> {
      generation += 1;
      const begunIn = generation;
      try {
        await (next === null ? storage.forget() : storage.write(String(next)));
      } catch {
        return false;
      }
      if (begunIn !== generation) return false;
      seconds = next;
      isUnread = false;
      hideRecentsPicture(isGuarded());
      listeners.notify();
      return true;
    },
    async forget(): Promise<void> {
      generation += 1;
      seconds = null;
      isLocked = false;
      isUnread = false;
      hideRecentsPicture(false);
      // If the setting can't be deleted, the app locks again at its next start: the safe side.
      await storage.forget().catch(() => {});
      listeners.notify();
    },
    open() {
      generation += 1;
      isLocked = false;
      listeners.notify();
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
