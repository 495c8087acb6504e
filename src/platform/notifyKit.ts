/**
 * The notification library behind the ongoing-call service and timed wakes. It keeps only one
 * handler of each kind, and they must exist before a background task starts. So the entry imports
 * this file, and other platform files subscribe here.
 */
import notifyKit, { type Event } from 'react-native-notify-kit';
import type { Off } from './appLife.types';

type Handler = (event: Event) => Promise<void> | void;

const handlers = new Set<Handler>();

async function dispatch(event: Event): Promise<void> {
  await Promise.all([...handlers].map((handle) => handle(event)));
}

// The task never settles, which keeps timers running in the background while the service lasts.
notifyKit.registerForegroundService(() => new Promise(() => {}));
notifyKit.onBackgroundEvent(dispatch);
notifyKit.onForegroundEvent((event) => void dispatch(event));

/** Gets foreground and background events. In the background the system waits for the handler. */
export function onNotifyEvent(handler: Handler): Off {
  handlers.add(handler);
  return () => void handlers.delete(handler);
}

export { notifyKit };
