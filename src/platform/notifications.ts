/** Notifications and push tokens of the phone. */
import Constants from 'expo-constants';
import * as Expo from 'expo-notifications';
import { crypto } from './crypto';
import type {
  ChannelOptions,
  Notifications,
  Permission,
  PushToken,
  ShownNotification,
} from './notifications.types';
import { permissionRequest } from './permissionRequest';

const IMPORTANCE: Record<ChannelOptions['importance'], Expo.AndroidImportance> = {
  default: Expo.AndroidImportance.DEFAULT,
  high: Expo.AndroidImportance.HIGH,
  max: Expo.AndroidImportance.MAX,
};

const recordOf = ({ request }: Expo.Notification): ShownNotification => ({
  id: request.identifier,
  data: request.content.data ?? {},
});

const permissionOf = ({ granted, canAskAgain }: Expo.NotificationPermissionsStatus): Permission => {
  if (granted) return 'granted';
  return canAskAgain ? 'undetermined' : 'denied';
};

const tokenOf = ({ data }: Expo.DevicePushToken): PushToken => ({
  kind: 'fcm',
  token: String(data),
});

/**
 * The relay knows a phone by this id, and forwards to its newest token. By default the id stays the
 * same, so the messages of an earlier user would reach the phone again with the next one's token.
 */
function relayDeviceId(deviceToken: string): string {
  const digest = crypto.sha256(new TextEncoder().encode(deviceToken));
  const hex = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5');
}

/** The id of a notification that is only heard. */
const SOUND = 'sound';

function showWhileOpen(decide: (data: Record<string, unknown>) => boolean) {
  Expo.setNotificationHandler({
    async handleNotification(notification) {
      const { id, data } = recordOf(notification);
      const isSound = id === SOUND;
      const show = !isSound && decide(data);
      return {
        shouldShowBanner: show,
        shouldShowList: show,
        shouldPlaySound: isSound,
        shouldSetBadge: false,
      };
    },
  });
}

export const notifications: Notifications | null = {
  async schedule({ id, title, body, at, channel, data }) {
    await Expo.scheduleNotificationAsync({
      identifier: id,
      content: { title, body, data },
      trigger: { type: Expo.SchedulableTriggerInputTypes.DATE, date: at, channelId: channel },
    });
  },
  async scheduled() {
    const requests = await Expo.getAllScheduledNotificationsAsync();
    return requests.map(({ identifier, content }) => ({
      id: identifier,
      data: content.data ?? {},
    }));
  },
  cancel: (id) => Expo.cancelScheduledNotificationAsync(id),
  shown: async () => (await Expo.getPresentedNotificationsAsync()).map(recordOf),
  dismiss: (id) => Expo.dismissNotificationAsync(id),
  dismissAll: () => Expo.dismissAllNotificationsAsync(),
  showWhileOpen,
  async playSound(channelId) {
    // The library would play the default sound for a channel that the user has silenced.
    const channel = await Expo.getNotificationChannelAsync(channelId);
    if (channel && (!channel.sound || channel.importance < Expo.AndroidImportance.DEFAULT)) return;
    await Expo.scheduleNotificationAsync({
      identifier: SOUND,
      content: {},
      trigger: { channelId },
    });
  },
  permission: async () => permissionOf(await Expo.getPermissionsAsync()),
  ask: async () => permissionOf(await permissionRequest(() => Expo.requestPermissionsAsync())),
  async channel(id, { importance, sound: _, ...options }) {
    // The library treats `sound` as a file name. Without it the default sound plays.
    await Expo.setNotificationChannelAsync(id, { ...options, importance: IMPORTANCE[importance] });
  },
  deviceToken: async () => tokenOf(await Expo.getDevicePushTokenAsync()),
  async relayToken() {
    const projectId: unknown = Constants.expoConfig?.extra?.eas?.projectId;
    const devicePushToken = await Expo.getDevicePushTokenAsync();
    const { data } = await Expo.getExpoPushTokenAsync({
      ...(typeof projectId === 'string' && { projectId }),
      devicePushToken,
      deviceId: relayDeviceId(String(devicePushToken.data)),
    });
    // The library would go on to tell the relay each new token of the phone.
    await Expo.setAutoServerRegistrationEnabledAsync(false);
    return { kind: 'expo', token: data };
  },
  dropDeviceToken: () => Expo.unregisterForNotificationsAsync(),
  onToken(listener) {
    const subscription = Expo.addPushTokenListener((token) => {
      if (token.type === 'android' && token.data) listener(tokenOf(token));
    });
    return () => subscription.remove();
  },
  async launchTap() {
    const response = Expo.getLastNotificationResponse();
    return response && recordOf(response.notification);
  },
  forgetLaunchTap: async () => Expo.clearLastNotificationResponse(),
  onTap(listener) {
    const subscription = Expo.addNotificationResponseReceivedListener(({ notification }) =>
      listener(recordOf(notification)),
    );
    return () => subscription.remove();
  },
};
