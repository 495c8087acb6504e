/**
 * Keeps this phone registered for push notifications while somebody is signed in, and takes the
 * registration back when they sign out or leave the server.
 */

import { createSerial } from '#/base/serial';
import { within } from '#/net/http/within';
import type { AccountSession, PushApi } from '#/net/types';
import type { AppLife } from '#/platform/appLife.types';
import { dropLeftToken, dropToken } from './dropToken';
import { keepTrying } from './keepTrying';
import { createPushEnable, type PushPhone } from './pushEnable';
import { createPushLifetimes } from './pushLifetime';
import {
  type NotificationDisplay,
  notifShow,
  registration,
  rememberDisplay,
  tokenDeletion,
} from './pushMemory';
import { resetPolicy } from './pushRetry';

export interface PushOptions extends PushPhone {
  appLife: Pick<AppLife, 'onState'>;
  session(): AccountSession;
  api: PushApi;
}

const LEAVE_STEP_MS = 3_000;

export function createPushRegistration(options: PushOptions) {
  const { notifications, session, api } = options;
  const onDevice = createSerial();
  const lifetimes = createPushLifetimes(session, api);
  const enable = createPushEnable(options, session, onDevice);

  /**
   * Registers again with the current options, without asking for the permission. After a failure it
   * is repeated, or notifications would go on to show what the app lock should hide.
   */
  async function refreshPush(): Promise<boolean> {
    await lifetimes.current()?.enabling;
    const life = lifetimes.get();
    if (!life.enabling) resetPolicy(life.policy);
    const isDone = ['on', 'off'].includes(await enable(life, false));
    if (!isDone) life.tryLater?.();
    return isDone;
  }

  return {
    /** Runs until the account ends or the returned function is called. */
    keepPushRegistered(): () => void {
      const life = lifetimes.begin();
      if (notifications) keepTrying(life, enable, options);
      return life.stop;
    },
    refreshPush,
    notifShow,
    /** Resolves to false, and keeps the previous choice, if the server could not be updated. */
    async setNotifShow(display: NotificationDisplay): Promise<boolean> {
      const before = await notifShow();
      await rememberDisplay(display);
      if (await refreshPush()) return true;
      await rememberDisplay(before);
      return false;
    },
    /** Call this before signing out, while the access token is still valid. */
    async disablePush(): Promise<void> {
      const view = api.session();
      lifetimes.stop();
      await onDevice(async () => {
        const stored = await registration.read();
        // Signing out must work offline. `retryLeftToken` invalidates the registration afterwards.
        if (stored) await view.unregister(stored.kind, stored.token).catch(() => {});
        await registration.forget();
      });
    },
    /**
     * Call this before switching servers. It deletes the phone's token first, which invalidates the
     * old registration even if the server can't be reached. A later start finishes whatever times
     * out.
     */
    async leavePush(): Promise<void> {
      const view = api.session();
      lifetimes.stop();
      await tokenDeletion.demand();
      // Without the record the server isn't told, but deleting the token still stops its pushes.
      const stored = await registration.read().catch(() => null);
      if (notifications)
        await within(() => onDevice(() => dropToken(notifications)), LEAVE_STEP_MS);
      await registration.forget();
      if (stored) await within(() => view.unregister(stored.kind, stored.token), LEAVE_STEP_MS);
    },
    /**
     * Deletes the phone's token if it was registered for a sign-in that has ended. Runs when it is
     * known who is signed in, whenever that changes, and at every return to the foreground.
     */
    async retryLeftToken(): Promise<void> {
      // If the same user signs in again meanwhile, the token is still that of the ended sign-in.
      const { userId } = session();
      // A deletion that fails stays due, so the next call tries again.
      if (notifications) await onDevice(() => dropLeftToken(notifications, userId)).catch(() => {});
    },
  };
}
