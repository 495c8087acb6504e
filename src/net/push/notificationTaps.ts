/**
 * Notifications while the app is open, and taps on them. Messages show themselves in the open app;
 * only reminders of tasks get a banner there.
 */

import type { PushTap } from '#/net/types';
import type { Notifications, NotificationTap } from '#/platform/notifications.types';

const isTapType = (type: unknown): type is PushTap['type'] => type === 'message' || type === 'call';

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

export const presentInForeground = (data: Record<string, unknown>): boolean => data.kind === 'task';

export function createNotificationTaps(notifications: Notifications | null) {
  notifications?.showWhileOpen(presentInForeground);

  return {
    /** `onSettled` runs once it is known whether a tap started the app. */
    onPushTap(onTap: (tap: PushTap) => void, onSettled?: () => void): () => void {
      let isOn = true;
      const route = (tap: NotificationTap) => {
        const { type, conversationId, callId } = tap.data;
        if (!isOn || !isTapType(type)) return;
        onTap({ type, conversationId: textOf(conversationId), callId: textOf(callId) });
        // At worst, the same tap opens its chat once more.
        void notifications?.forgetLaunchTap().catch(() => {});
      };
      const stop = notifications?.onTap(route);
      const readLaunchTap = async () => {
        // If the tap can't be read, the app starts on the chat list as usual.
        const tap = await notifications?.launchTap().catch(() => null);
        if (tap) route(tap);
        if (isOn) onSettled?.();
      };
      void readLaunchTap();
      return () => {
        if (isOn) stop?.();
        isOn = false;
      };
    },
    // After a failure the notifications stay until the user dismisses them.
    clearDelivered: async (): Promise<void> => notifications?.dismissAll().catch(() => {}),
  };
}
