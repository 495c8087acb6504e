/**
 * Signing out and deleting the account. The app lock is removed only afterwards, because an app
 * that is killed in between would otherwise start signed in and without its lock.
 */
import { t } from '#/i18n/t';
import { forgetAppLock } from '#/lock/appLock';
import { auth } from '#/net/clients';
import { hasAnySession } from '#/net/servers/serverMarks';
import { Alert } from '#/ui/overlays/dialogs';
import type { Account } from './account';
import { eraseStored } from './eraseStored';

/** The lock stays for another server's account, and for a session that could not be removed. */
async function forgetLockAfterSignOut() {
  if (!hasAnySession() && !(await auth.user())) await forgetAppLock();
}

export async function signOut({ session }: Account): Promise<void> {
  await session.signOut();
  await forgetLockAfterSignOut();
}

/** Rejects only when the server has not deleted the account. */
export async function deleteAccount({ local }: Account, password: string): Promise<void> {
  // This also signs out, which stops the engine. Unlike `wipeHistory`, no new keys are made.
  await auth.deleteAccount(password);
  await eraseStored(local!).catch(() =>
    Alert.alert(t('mob.settings.wipeTitle'), t('mob.settings.wipeFailed')),
  );
  await forgetLockAfterSignOut();
}
