/**
 * Helps messages scheduled on this device to go out on time: wakes the app when the next one is
 * due, and reminds the user to open the app if one is still unsent some minutes later.
 */

import { sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import type { WaitingMessage } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { notifications } from '#/platform/notifications';
import type { Notifications } from '#/platform/notifications.types';
import { timedWake } from '#/platform/timedWake';

const PREFIX = 'qm-scheduled-';
const REMIND_AFTER_MS = 4 * 60_000;
const WAKE_AFTER_MS = 1500;
/** The retry delay when a due message could not be sent. */
const WAKE_AGAIN_MS = 60_000;
/** The task stays alive this long, so that the deliveries it started can finish. */
const LINGER_MS = 20_000;

let sender: (() => Promise<void>) | undefined;

/** Set while an account is signed in. */
export function setScheduleSender(send?: () => Promise<void>): void {
  sender = send;
}

async function remind(notifier: Notifications, waiting: readonly WaitingMessage[]) {
  const wanted = new Map(
    waiting.map(({ id, sendAt }) => [PREFIX + id, Date.parse(sendAt) + REMIND_AFTER_MS]),
  );
  for (const { id } of await notifier.scheduled())
    if (id.startsWith(PREFIX)) await notifier.cancel(id);
  for (const { id } of await notifier.shown()) {
    if (id.startsWith(PREFIX) && !wanted.has(id)) await notifier.dismiss(id);
  }
  for (const [id, at] of wanted) {
    if (!(at > Date.now())) continue;
    const title = t('mob.schedule.reminderTitle');
    const body = t('mob.schedule.reminderBody');
    await notifier.schedule({ id, title, body, at, channel: 'messages' });
  }
}

const inTurn = createSerial();

export function syncScheduleReminders(waiting: readonly WaitingMessage[]): void {
  const notifier = notifications;
  if (notifier)
    inTurn(() => remind(notifier, waiting)).catch(() => {
      // Reminders are only a help, and notifications may not be permitted.
    });
}

function nextWake(waiting: readonly WaitingMessage[], now: number): number | undefined {
  const times = waiting.map(({ sendAt }) => Date.parse(sendAt)).filter(Number.isFinite);
  const ahead = times.filter((at) => at > now);
  if (ahead.length > 0) return Math.min(...ahead) + WAKE_AFTER_MS;
  return times.length > 0 ? now + WAKE_AGAIN_MS : undefined;
}

const wakeInTurn = createSerial();

export function wakeForSchedule(waiting: readonly WaitingMessage[], now = Date.now()): void {
  const wake = timedWake;
  if (!wake) return;
  const at = nextWake(waiting, now);
  const texts = {
    title: t('mob.schedule.reminderTitle'),
    channelName: t('shared.schedule.listTitle'),
  };
  wakeInTurn(() => (at === undefined ? wake.cancel() : wake.set(at, texts))).catch((error) => {
    // The message still goes out while the app is open, and the reminder asks the user to open it.
    console.warn('The wake for scheduled messages could not be set', error);
  });
}

/** The background task. It never fails. */
export async function scheduleSendTask(): Promise<void> {
  await sender?.().catch(() => {
    // The messages stay in the schedule, and the next wake-up tries again.
  });
  await sleep(LINGER_MS);
}
