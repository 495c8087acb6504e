/**
 * Helps messages that wait on this phone to go out in time: a wake-up soon after the next one is
 * due, and a reminder to open the app for one that is still here some minutes later.
 */
import { sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import type { WaitingMessage } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { notifications } from '#/platform/notifications';
import type { Notifications } from '#/platform/notifications.types';

const PREFIX = 'qm-scheduled-';
const REMIND_AFTER_MS = 4 * 60_000;
const WAKE_AFTER_MS = 1500;
/** Something is due and could not be sent. */
const WAKE_AGAIN_MS = 60_000;
/** What was started goes on for so long after the task's own work. */
const LINGER_MS = 20_000;

/** Milliseconds since the epoch; 0 cancels. */
type Waker = (at: number) => void;

let waker: Waker | undefined;
let sender: (() => Promise<void>) | undefined;

/** The app fills this where the phone can start the background task at a set time. */
export function setScheduleWaker(next?: Waker): void {
  waker = next;
}

/** While an account is signed in. */
export function setScheduleSender(send?: () => Promise<void>): void {
  sender = send;
}

async function remind(place: Notifications, waiting: readonly WaitingMessage[]) {
  const wanted = new Map(
    waiting.map(({ id, sendAt }) => [PREFIX + id, Date.parse(sendAt) + REMIND_AFTER_MS]),
  );
  for (const { id } of await place.scheduled()) if (id.startsWith(PREFIX)) await place.cancel(id);
  for (const { id } of await place.shown()) {
    if (id.startsWith(PREFIX) && !wanted.has(id)) await place.dismiss(id);
  }
  for (const [id, at] of wanted) {
    if (!(at > Date.now())) continue;
    const title = t('mob.schedule.reminderTitle');
    const body = t('mob.schedule.reminderBody');
    await place.schedule({ id, title, body, at, channel: 'messages' });
  }
}

const inTurn = createSerial();

export function syncScheduleReminders(waiting: readonly WaitingMessage[]): void {
  const place = notifications;
  if (place) inTurn(() => remind(place, waiting)).catch(() => {});
}

export function wakeForSchedule(waiting: readonly WaitingMessage[], now = Date.now()): void {
  const times = waiting.map(({ sendAt }) => Date.parse(sendAt)).filter(Number.isFinite);
  const ahead = times.filter((at) => at > now);
  if (ahead.length > 0) waker?.(Math.min(...ahead) + WAKE_AFTER_MS);
  else waker?.(times.length > 0 ? now + WAKE_AGAIN_MS : 0);
}

/** The background task. It never fails. */
export async function scheduleSendTask(): Promise<void> {
  await sender?.().catch(() => {});
  await sleep(LINGER_MS);
}
