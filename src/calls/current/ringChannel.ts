/** The notification channel on which the server's push rings for an incoming call. */
import { notifications } from '#/platform/notifications';

export const RING_CHANNEL = 'calls_ring';

/** About 30 seconds of waits and vibrations in turn. */
const VIBRATION = Array.from({ length: 30 }, (_, index) =>
  index === 0 ? 0 : index % 2 ? 800 : 1200,
);

/** Whether the channel exists now. The push registration tells the server. */
export async function ensureRingChannel(name: string): Promise<boolean> {
  await notifications?.channel(RING_CHANNEL, {
    name,
    importance: 'max',
    sound: 'default',
    vibrationPattern: VIBRATION,
  });
  return notifications !== null;
}
