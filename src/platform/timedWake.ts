/** The timed wake on the phone: an alarm that delivers a silent notification. */
import { AlarmType, AndroidImportance, EventType, TriggerType } from 'react-native-notify-kit';
import { NOTIFICATION_ICON, notifyKit, onNotifyEvent } from './notifyKit';
import type { TimedWake } from './timedWake.types';

/**
 * Setting, cancelling and recognising the wake all go by this one id, so at most one wake is
 * pending.
 */
const ID = 'QuelmorScheduleSend';
const CHANNEL = 'timed-wake';
/** The library refuses a time that is not in the future. */
const MIN_AHEAD_MS = 1000;

export const timedWake: TimedWake | null = {
  async set(at, { title, channelName }) {
    const importance = AndroidImportance.MIN;
    await notifyKit.createChannel({
      id: CHANNEL,
      name: channelName,
      importance,
      vibration: false,
      badge: false,
    });
    // A time already past is moved to one second from now, so an overdue wake still comes instead
    // of being refused.
    await notifyKit.createTriggerNotification(
      { id: ID, title, android: { channelId: CHANNEL, importance, smallIcon: NOTIFICATION_ICON } },
      {
        type: TriggerType.TIMESTAMP,
        timestamp: Math.max(at, Date.now() + MIN_AHEAD_MS),
        alarmManager: { type: AlarmType.SET_EXACT_AND_ALLOW_WHILE_IDLE },
      },
    );
  },
  cancel: () => notifyKit.cancelTriggerNotification(ID),
  onWake(task) {
    onNotifyEvent(async ({ type, detail }) => {
      // The listener also receives other event types and other notifications, which must not start
      // the task.
      if (type !== EventType.DELIVERED || detail.notification?.id !== ID) return;
      // Both start together, so the notification goes without waiting for the task, and the
      // handler's promise lasts until both are done.
      await Promise.all([task(), notifyKit.cancelDisplayedNotification(ID)]);
    });
  },
};
