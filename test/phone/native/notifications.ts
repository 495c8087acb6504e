/** expo-notifications. Scheduled notifications are stored, but never become due. */
import { expoPermission, standIn } from '../harness/standIn';
import { permissionQuestion } from './permissionQuestion';

export const notifications = standIn({
  state: () => ({
    permission: 'denied' as Parameters<typeof expoPermission>[0],
    pushToken: 'test-push-token',
    scheduled: new Map<string, { identifier: string; content: object; trigger: object }>(),
  }),
  install: (host, state) => ({
    expo: {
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
        async scheduleNotificationAsync(identifier: string, content: object, trigger: object) {
          state.scheduled.set(identifier, { identifier, content, trigger });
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
      ExpoPushTokenManager: { getDevicePushTokenAsync: async () => state.pushToken },
      ExpoBackgroundNotificationTasksModule: {},
      ExpoBadgeModule: {},
      ExpoNotificationCategoriesModule: {},
      ExpoNotificationChannelGroupManager: {},
      ExpoNotificationChannelManager: {},
      ExpoNotificationsHandlerModule: {},
      ExpoTopicSubscriptionModule: {},
      NotificationsServerRegistrationModule: {},
    },
  }),
});
