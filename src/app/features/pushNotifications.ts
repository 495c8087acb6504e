/**
 * Keeps the device registered for push. Clears shown notifications when the app is in front, and
 * when their account's sign-in ends.
 */
import { onForeground } from '#/app/account/liveness';
import type { Feature } from '#/app/feature';
import { isFloating } from '#/lock/appLock';
import { clearDelivered, push } from '#/net/clients';
import { appLife } from '#/platform/appLife';

function clearShown() {
  if (!isFloating()) void clearDelivered();
}

export const pushNotifications: Feature = {
  startShell() {
    void push.retryLeftToken();
    return onForeground(() => void push.retryLeftToken());
  },
  startAccount(account) {
    if (!account.userId) return;
    if (appLife.state() === 'active') clearShown();
    account.onEnd(push.keepPushRegistered(), onForeground(clearShown), () => {
      if (!account.isSignedIn()) void clearDelivered();
    });
  },
};
