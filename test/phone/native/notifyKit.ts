/**
 * react-native-notify-kit. Its foreground service runs a task of the app, and timers run in the
 * background until that task ends.
 */
import { constants, type Host, standIn } from '../harness/standIn';

/** The library's numbers for its kinds of notifications and events. */
export const DISPLAYED = 1;
const DELIVERED = 3;
const SERVICE_TASK = 'app.notifee.foreground-service-headless-task';

interface Notification {
  id: string;
  android: { smallIcon?: string; asForegroundService?: boolean };
}

/** Without an icon the library takes the launcher's. */
function refuseAdaptiveIcon(host: Host, { android }: Notification) {
  if (android.smallIcon === 'notification_icon') return;
  host.later(() => {
    throw new Error('Android 8.0 shows no notification without an icon of its own');
  });
}

export const notifyKit = standIn({
  /** The times of the pending trigger notifications, by id. */
  state: () => ({
    triggers: new Map<string, number>(),
    isServiceRunning: false,
    runningTasks: new Set<number>(),
  }),
  install: (host, state) => ({
    reactNative: {
      HeadlessJsTaskSupport: {
        notifyTaskFinished: (taskId: number) => state.runningTasks.delete(taskId),
      },
      NotifeeApiModule: {
        ...constants({ ANDROID_API_LEVEL: 35 }),
        async createTriggerNotification(
          notification: Notification,
          { timestamp }: { timestamp: number },
        ) {
          refuseAdaptiveIcon(host, notification);
          state.triggers.set(notification.id, timestamp);
        },
        async cancelAllNotificationsWithIds(ids: string[], kind: number) {
          if (kind !== DISPLAYED) for (const id of ids) state.triggers.delete(id);
        },
        async displayNotification(notification: Notification) {
          refuseAdaptiveIcon(host, notification);
          if (!notification.android.asForegroundService || state.isServiceRunning) return;
          state.isServiceRunning = true;
          const taskId = performance.now();
          state.runningTasks.add(taskId);
          host.later(() =>
            host.callJs('AppRegistry', 'startHeadlessTask', taskId, SERVICE_TASK, { notification }),
          );
        },
        async stopForegroundService() {
          if (!state.isServiceRunning) {
            host.later(() => {
              throw new Error('Android may end an app that stops a service which is not running');
            });
          }
          state.isServiceRunning = false;
        },
      },
    },
  }),
});

/** Tells the app that a trigger notification has been shown. */
export const deliverTrigger = (host: Host, id: string) =>
  host.emitDeviceEvent('app.notifee.notification-event', {
    type: DELIVERED,
    detail: { notification: { id } },
  });
