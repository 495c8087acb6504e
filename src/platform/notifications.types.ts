/** Local notifications and push tokens. Null in the browser. */
import type { Off } from './appLife.types';

export interface LocalNotification {
  id: string;
  title: string;
  body: string;
  /** Milliseconds since the epoch. */
  at: number;
  channel: string;
  data?: Record<string, unknown>;
}

export interface ShownNotification {
  id: string;
  data: Record<string, unknown>;
}

export type NotificationTap = ShownNotification;

export interface ChannelOptions {
  name: string;
  importance: 'default' | 'high' | 'max';
  /** The system's own sound; absent leaves the choice to the system. */
  sound?: 'default';
  /** Waits and vibrations in turn, in milliseconds. */
  vibrationPattern?: number[];
}

/** "undetermined": not granted, but the system would still ask. */
export type Permission = 'granted' | 'denied' | 'undetermined';

/** Kind "fcm" is the phone's own token, "expo" one of the relay that forwards to it. */
export interface PushToken {
  kind: 'fcm' | 'expo';
  token: string;
}

export interface Notifications {
  schedule(notification: LocalNotification): Promise<void>;
  scheduled(): Promise<Pick<LocalNotification, 'id' | 'data'>[]>;
  cancel(id: string): Promise<void>;
  /** The notifications currently in the notification shade. */
  shown(): Promise<ShownNotification[]>;
  dismiss(id: string): Promise<void>;
  dismissAll(): Promise<void>;
  /** Decides which notifications show while the app is open. By default none do. */
  showWhileOpen(decide: (data: Record<string, unknown>) => boolean): void;
  /**
   * Plays the sound of a channel, as loud as a ringtone and not in silent mode. Only while the app is
   * open, and after `showWhileOpen`.
   */
  playSound(channel: string): Promise<void>;
  permission(): Promise<Permission>;
  ask(): Promise<Permission>;
  channel(id: string, options: ChannelOptions): Promise<void>;
  deviceToken(): Promise<PushToken>;
  relayToken(): Promise<PushToken>;
  /** Invalidates the phone's token; the next `deviceToken` call gets a new one. */
  dropDeviceToken(): Promise<void>;
  onToken(listener: (token: PushToken) => void): Off;
  /** The tap that started the app, until it is forgotten. */
  launchTap(): Promise<NotificationTap | null>;
  forgetLaunchTap(): Promise<void>;
  onTap(listener: (tap: NotificationTap) => void): Off;
}
