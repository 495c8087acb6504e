/** react-native-notify-kit. */
import { constants, type Host, standIn } from '../harness/standIn';

/** The library's numbers for its kinds of notifications and events. */
export const DISPLAYED = 1;
const DELIVERED = 3;

export const notifyKit = standIn({
  /** The times of the pending trigger notifications, by id. */
  state: () => ({ triggers: new Map<string, number>() }),
  install: (_host, { triggers }) => ({
    reactNative: {
      NotifeeApiModule: {
        ...constants({ ANDROID_API_LEVEL: 35 }),
        async createTriggerNotification({ id }: { id: string }, trigger: { timestamp: number }) {
          triggers.set(id, trigger.timestamp);
        },
        async cancelAllNotificationsWithIds(ids: string[], kind: number) {
          if (kind !== DISPLAYED) for (const id of ids) triggers.delete(id);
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
