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

/** Call it when somebody has signed in, not when a stored sign-in is restored. */
export async function dropLockOfOthers(userId: UserId): Promise<void> {
  const name = scoped(LAST_USER);
  if ((await secureStore.get(name)) === userId) return;
  if (!hasSessionElsewhere()) await forgetAppLock();
  await secureStore.set(name, userId);
}
