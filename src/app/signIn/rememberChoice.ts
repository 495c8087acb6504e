/**
 * The "remember me" choice of the sign-in screen: whether the sign-in outlives the app.
 * A change shows only once it has been saved.
 */
import type { ScreenState } from './signInState';
import { notice } from './signInTexts';

export interface RememberStore {
  get(): Promise<boolean>;
  set(isRemembered: boolean): Promise<void>;
}

export function createRememberChoice(stored: RememberStore, screen: ScreenState) {
  let lastUpdate = Promise.resolve();

  async function update(readOrSave: () => Promise<boolean>) {
    screen.put({ isRememberBusy: true });
    const failed = notice('shared.remember.failed');
    try {
      screen.put({ isRemembered: await readOrSave() });
      if (screen.get().message?.text === failed.text) screen.put({ message: undefined });
    } catch {
      screen.put({ message: failed });
    }
    screen.put({ isRememberBusy: false });
  }

  return {
    load() {
      lastUpdate = update(stored.get);
    },
    async toggle() {
      const { isRemembered, isRememberBusy } = screen.get();
      if (isRememberBusy) return;
      lastUpdate = update(async () => {
        await stored.set(!isRemembered);
        return !isRemembered;
      });
      await lastUpdate;
    },
    /** Resolves when the running read or save has ended. */
    settled: () => lastUpdate,
  };
}
