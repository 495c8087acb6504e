/**
 * Deletes the phone's push token. That ends every registration of it, also one at a server that
 * can't be reached any more. A deletion that fails stays due until it works.
 */
import type { UserId } from '#/base/ids';
import type { Notifications } from '#/platform/notifications.types';
import { registration, tokenDeletion } from './pushMemory';

export async function dropToken(notifications: Notifications): Promise<void> {
  await tokenDeletion.demand();
  await notifications.dropDeviceToken();
  await registration.forget();
  await tokenDeletion.clear();
}

/**
 * Does nothing if the token is in use by the signed-in user, who is null when nobody is signed in,
 * and undefined while that can't be read.
 */
export async function dropLeftToken(
  notifications: Notifications,
  userId: UserId | null | undefined,
): Promise<void> {
  // Older versions stored the registration alone.
  const isLeft = userId === null && (await registration.read()) !== null;
  if (isLeft || (await tokenDeletion.isDue(userId))) await dropToken(notifications);
}
