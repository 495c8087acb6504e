/**
 * The app lock stays when a sign-in ends by itself, because closing the app must not be a way past
 * the PIN. It goes when another account signs in, whose user can't know that PIN.
 */
import type { UserId } from '#/base/ids';
import { scoped } from '#/base/serverList';
import { forgetAppLock } from '#/lock/appLock';
import { hasSessionElsewhere } from '#/net/servers/serverMarks';
import { secureStore } from '#/platform/secureStore';

const LAST_USER = 'qm-last-user';

/** `isRestored`: the sign-in was stored, so the lock is this user's own. */
export async function noteUser(userId: UserId, isRestored: boolean): Promise<void> {
  const name = scoped(LAST_USER);
  if ((await secureStore.get(name)) === userId) return;
  if (!isRestored && !hasSessionElsewhere()) await forgetAppLock();
  await secureStore.set(name, userId);
}
