/**
 * expo-notifications. Scheduled notifications are stored, but never become due. One without a time is
 * handed to the app at once, which decides whether it is shown or only heard.
 */
import { expoPermission, standIn } from '../harness/standIn';
import { permissionQuestion } from './permissionQuestion';

/** The library's numbers for the importance of a channel. */
const [LOW, DEFAULT] = [4, 5];

interface Trigger {
  type: string;
  channelId: string;
}

export const notifications = standIn({
  state: () => ({
    permission: 'denied' as Parameters<typeof expoPermission>[0],
    /** The phone's push token is made of their count. Undefined until the app asks for one. */
    pushToken: undefined as string | undefined,
    tokensMade: 0,
    /** Google's push service makes and deletes tokens, so both need a connection. */
    isPushServiceReachable: true,
    /** The user has chosen silent notifications in the phone's settings. */
    isSilenced: false,
    /** The channels whose sound was played without showing a notification. */
    sounds: [] as string[],
    scheduled: new Map<string, { identifier: string; content: object; trigger: object }>(),
    /** The channels of the notifications that wait for the app's decision, by id. */
    due: new Map<string, string>(),
  }),
  install: (host, state) => ({
    expo: {
      ExpoPushTokenManager: {
        async getDevicePushTokenAsync() {
          if (!state.pushToken) {
            if (!state.isPushServiceReachable) throw new Error('Fetching the token failed');
            state.tokensMade += 1;
            state.pushToken = `push-token-${state.tokensMade}`;
          }
          const devicePushToken = state.pushToken;
          host.later(() =>
            host.emit('ExpoPushTokenManager', 'onDevicePushToken', { devicePushToken }),
          );
          return devicePushToken;
        },
        async unregisterForNotificationsAsync() {
          if (!state.pushToken) return;
          if (!state.isPushServiceReachable) throw new Error('Unregistering failed');
          state.pushToken = undefined;
        },
      },
      ExpoNotificationPermissionsModule: {
        getPermissionsAsync: async () => expoPermission(state.permission),
        async requestPermissionsAsync() {
          if (state.permission !== 'undetermined') return expoPermission(state.permission);
          state.permission = 'granted';
          return permissionQuestion(host, expoPermission('granted'));
        },
      },
      ExpoNotificationScheduler: {
        getAllScheduledNotificationsAsync: async () => [...state.scheduled.values()],
        async scheduleNotificationAsync(identifier: string, content: object, trigger: Trigger) {
          const request = { identifier, content, trigger };
          if (trigger.type !== 'channel') state.scheduled.set(identifier, request);
          else {
            state.due.set(identifier, trigger.channelId);
            const event = { id: identifier, notification: { request } };
            host.emit('ExpoNotificationsHandlerModule', 'onHandleNotification', event);
          }
          return identifier;
        },
        cancelScheduledNotificationAsync: async (id: string) => void state.scheduled.delete(id),
      },
      ExpoNotificationPresenter: { getPresentedNotificationsAsync: async () => [] },
      ExpoNotificationsEmitter: {
        // Without its name the library takes it for an older kind of module, and misses `emit`.
        __expo_module_name__: 'ExpoNotificationsEmitter',
        getLastNotificationResponse: () => null,
      },
      ExpoBackgroundNotificationTasksModule: {},
      ExpoBadgeModule: {},
      ExpoNotificationCategoriesModule: {},
      ExpoNotificationChannelGroupManager: {},
      ExpoNotificationChannelManager: {
        getNotificationChannelAsync: async () => ({
          importance: state.isSilenced ? LOW : DEFAULT,
          sound: 'default',
        }),
      },
      ExpoNotificationsHandlerModule: {
        __expo_module_name__: 'ExpoNotificationsHandlerModule',
        async handleNotificationAsync(id: string, behavior: Record<string, boolean>) {
          const isShown = behavior.shouldShowBanner || behavior.shouldShowList;
          if (behavior.shouldPlaySound && !isShown) state.sounds.push(state.due.get(id)!);
        },
      },
      ExpoTopicSubscriptionModule: {},
      NotificationsServerRegistrationModule: {},
    },
  }),
});
