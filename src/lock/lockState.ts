/**
 * Whether the app is locked. It counts as locked until the setting has been read, so that an
 * unresponsive secure store can't unlock it.
 */

import { sleep } from '#/base/retry';
import { createStore, patch } from '#/base/store';
import { type AbsenceOptions, watchAbsence } from './absenceWatch';

export interface LockStorage {
  /** Null when the lock is off. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  /** Deletes the setting and the PIN. */
  forget(): Promise<void>;
}

export interface LockOptions
  extends Pick<AbsenceOptions, 'appLife' | 'floatingWindow' | 'cancelPrompt'> {
  storage: LockStorage;
  /** Hides or shows the app's thumbnail in the list of recent apps. */
  hideRecentsPicture(hidden: boolean): void;
}

type LockReading = 'unread' | 'on' | 'off';

const READ_MS = 3_000;
const RETRY_MS = 1_000;
const FAILED = Symbol('failed');
type Reading = string | null | typeof FAILED;

/**
 * An empty string means that the lock is off. Parsed as the number 0, it would lock the user out.
 */
function secondsOf(text: string | null): number | null {
  const seconds = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(seconds) && seconds >= 0 ? seconds : null;
}

interface Lock {
  /** The time-out; null while the lock is off. */
  seconds: number | null;
  isLocked: boolean;
  /** The user has left the app, or their return has not been judged yet. */
  isAway: boolean;
  /** The stored setting has not been read yet, or reading it failed. */
  isUnread: boolean;
  /** Incremented whenever the app locks, which invalidates questions that were asked earlier. */
  stamp: number;
}

const locked = (lock: Lock): Lock =>
  lock.isLocked ? lock : { ...lock, isLocked: true, stamp: lock.stamp + 1 };

/** The state after a read of the setting that began at the given stamp. */
function afterRead(lock: Lock, value: Reading, begunAtStamp: number): Lock {
  if (value === FAILED) return locked({ ...lock, isUnread: true });
  const next = { ...lock, isUnread: false, seconds: secondsOf(value) };
  if (next.seconds !== null) return locked(next);
  const wasLockedOnlyForRead = lock.isUnread && lock.stamp === begunAtStamp;
  return wasLockedOnlyForRead ? { ...next, isLocked: false } : next;
}

const readingOf = ({ isUnread, seconds }: Lock): LockReading =>
  isUnread ? 'unread' : seconds === null ? 'off' : 'on';

const INITIAL: Lock = { seconds: null, isLocked: false, isAway: false, isUnread: false, stamp: 0 };

export function createLockState({ storage, hideRecentsPicture, ...system }: LockOptions) {
  const state = createStore(INITIAL);
  /** Incremented by every operation that sets the state, so that older reads are ignored. */
  let generation = 0;

  const isLocked = () => state.get().isLocked;
  const read = (): Promise<Reading> => storage.read().catch(() => FAILED);
  const readInTime = () => Promise.race([read(), sleep(READ_MS).then((): Reading => FAILED)]);

  /** For changes of the setting, which also decides whether the app's thumbnail is hidden. */
  function update(next: Lock) {
    hideRecentsPicture(readingOf(next) !== 'off');
    state.set(next);
  }

  function settle(value: Reading, begunIn: number, begunAtStamp: number): LockReading {
    if (begunIn === generation) update(afterRead(state.get(), value, begunAtStamp));
    return readingOf(state.get());
  }

  /** If the user unlocked the app while the setting was unreadable, each return reads it again. */
  async function retryUnread() {
    if (!state.get().isUnread || isLocked()) return;
    const begunIn = generation;
    const value = await readInTime();
    if (value === FAILED || begunIn !== generation || !state.get().isUnread) return;
    const next = { ...state.get(), isUnread: false, seconds: secondsOf(value) };
    update(next.seconds === null ? next : locked(next));
  }

  const absence = watchAbsence({
    ...system,
    seconds: () => state.get().seconds,
    lock: () => state.change(locked),
    setAway: (isAway) => patch(state, { isAway }),
    onForeground: () => hideRecentsPicture(readingOf(state.get()) !== 'off'),
    onReturn: () => void retryUnread(),
  });

  return {
    ...absence,
    subscribe: state.subscribe,
    isLocked,
    /**
     * Whether nothing of the app may be seen. React Native reports a return only after the first
     * frame, so the app is hidden from the moment it is left.
     */
    isHidden: () => isLocked() || (state.get().isAway && readingOf(state.get()) !== 'off'),
    seconds: () => state.get().seconds,
    isUnread: () => state.get().isUnread,
    stamp: () => state.get().stamp,
    /** For opening another app after slow work, because that app would cover the lock screen. */
    whenUnlocked: () =>
      new Promise<void>((resolve) => {
        if (!isLocked()) return resolve();
        const off = state.subscribe(() => {
          if (isLocked()) return;
          off();
          resolve();
        });
      }),

    /** Settles within three seconds; a later answer still counts. */
    async init(): Promise<void> {
      const begunIn = ++generation;
      update(locked({ ...state.get(), isUnread: true }));
      const begunAtStamp = state.get().stamp;
      const reading = read().then(async (value) => {
        if (value !== FAILED) return value;
        await sleep(RETRY_MS);
        return begunIn === generation ? read() : FAILED;
      });
      const settled = reading.then((value) => void settle(value, begunIn, begunAtStamp));
      await Promise.race([settled, sleep(READ_MS)]);
    },
    async readAgain(): Promise<LockReading> {
      const begunIn = ++generation;
      const begunAtStamp = state.get().stamp;
      return settle(await readInTime(), begunIn, begunAtStamp);
    },
    /** Null turns the lock off. Resolves to false if saving failed or a newer change replaced it. */
    async set(seconds: number | null): Promise<boolean> {
      const begunIn = ++generation;
      try {
        await (seconds === null ? storage.forget() : storage.write(String(seconds)));
      } catch {
        return false;
      }
      if (begunIn !== generation) return false;
      update({ ...state.get(), seconds, isUnread: false });
      return true;
    },
    async forget(): Promise<void> {
      generation += 1;
      update({ ...state.get(), seconds: null, isLocked: false, isUnread: false });
      // If the setting can't be deleted, the app locks again at its next start: the safe side.
      await storage.forget().catch(() => {});
    },
    open() {
      generation += 1;
      patch(state, { isLocked: false });
      absence.endPrompt();
    },
  };
}
