/**
 * Keeps the device registered for push, and clears shown notifications when the app is in front. What
 * a sign-in leaves on the phone goes when it has ended, however that happened: the push token, shown
 * notifications and the reminders of tasks.
 */
import { onForeground } from '#/app/account/liveness';
import type { Feature } from '#/app/feature';
import type { SessionState } from '#/app/shell/session';
import { offAll } from '#/base/listeners';
import { whileKey } from '#/base/store';
import { isFloating } from '#/lock/appLock';
import { auth, clearDelivered, push } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';

const NOBODY = 'nobody';
const userOf = ({ phase, userId }: SessionState) =>
  phase === 'loading' ? undefined : (userId ?? NOBODY);

function clearShown() {
  if (!isFloating()) void clearDelivered();
}

export const pushNotifications: Feature = {
  startShell({ session }) {
    function cleanUp() {
      void push.retryLeftToken();
      // A stored sign-in that can't be read may still be valid.
      const isUnread = auth.session().userId === undefined;
      if (isUnread || userOf(session.state.get()) !== NOBODY) return;
      void clearDelivered();
      void taskReminders.clearAllSpaceReminders();
    }
    const onUser = () => {
      cleanUp();
      return () => {};
    };
    return offAll(whileKey(session.state, userOf, onUser), onForeground(cleanUp));
  },
  startAccount(account) {
    if (!account.userId) return;
    if (appLife.state() === 'active') clearShown();
    account.onEnd(push.keepPushRegistered(), onForeground(clearShown));
  },
};
