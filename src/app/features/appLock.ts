/**
 * Reads the app lock's setting before the first frame, and drops the lock of an earlier user.
 * `start/BehindLock` shows the lock screen.
 */
import { noteUser } from '#/app/account/lockOwner';
import type { Feature } from '#/app/feature';
import { initAppLock } from '#/lock/appLock';

export const appLock: Feature = {
  readAtStart: [initAppLock],
  startShell({ session: { state } }) {
    let before = state.get();
    return state.subscribe(() => {
      const { userId } = state.get();
      const isNew = userId !== before.userId;
      // A stored sign-in is restored while the shell is loading.
      const isRestored = before.phase === 'loading';
      before = state.get();
      // If the secure store fails, the lock stays, which is the safe side.
      if (userId && isNew) noteUser(userId, isRestored).catch(() => {});
    });
  },
};
