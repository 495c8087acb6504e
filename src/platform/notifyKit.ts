/**
 * The notification library behind the ongoing-call service and timed wakes. It keeps only one
 * handler of each kind, and they must exist before a background task starts. So the entry imports
 * this file, and other platform files subscribe here.
 */
import notifyKit, { type Event, type Notification } from 'react-native-notify-kit';
import type { Off } from './appLife.types';

/**
 * Every notification needs this icon. The default is the launcher's, which is adaptive, and Android
 * 8.0 can't show such a one in a notification.
 */
export const NOTIFICATION_ICON = 'notification_icon';

type Handler = (event: Event) => Promise<void> | void;

const handlers = new Set<Handler>();

async function dispatch(event: Event): Promise<void> {
  await Promise.all([...handlers].map((handle) => handle(event)));
}

/** The task of the foreground service. Timers run in the background until it ends. */
let serviceTask: Promise<void> | undefined;
let endServiceTask = () => {};

notifyKit.registerForegroundService(async () => serviceTask);
notifyKit.onBackgroundEvent(dispatch);
notifyKit.onForegroundEvent((event) => void dispatch(event));

/** Starts the foreground service, or changes its notification and types. */
export async function startService(notification: Notification): Promise<void> {
  const isRunning = serviceTask !== undefined;
  serviceTask ??= new Promise((resolve) => {
    endServiceTask = () => {
      serviceTask = undefined;
      resolve();
    };
  });
  try {
    await notifyKit.displayNotification(notification);
  } catch (error) {
    if (!isRunning) endServiceTask();
    throw error;
  }
}

export async function stopService(): Promise<void> {
  // Android may end an app that stops a service which isn't running.
  if (!serviceTask) return;
  endServiceTask();
  await notifyKit.stopForegroundService();
}

/** Gets foreground and background events. In the background the system waits for the handler. */
export function onNotifyEvent(handler: Handler): Off {
  handlers.add(handler);
  return () => void handlers.delete(handler);
}

export { notifyKit };
