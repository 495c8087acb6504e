/**
 * Runs the changes to task reminders one at a time, with retries. A newer plan for a space cancels
 * the older one, and all reminders are removed when the user signs out.
 */
import type { ChatId, UserId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import { t } from '#/i18n/t';
import type { Notifications } from '#/platform/notifications.types';
import type { ReminderPlanEntry } from '#/spaces/core/notes/taskQueries';
import { applyPlan, prefixOf, REMINDER_CHANNEL, type ReminderJob } from './applyPlan';

const RETRY_DELAYS_MS = [2000, 10_000, 30_000];

type ReminderResult = 'applied' | 'denied' | 'cancelled' | 'failed';

interface SyncOptions {
  signal?: AbortSignal;
  /** The user whom the plan was made for. */
  userId?: UserId;
}

export type TaskReminderQueue = ReturnType<typeof createReminderQueue>;

/** `phone` is null where there are no notifications; every plan then counts as applied. */
export function createReminderQueue(
  phone: Notifications | null,
  session: () => { userId?: UserId | null; signal: AbortSignal },
) {
  const inTurn = createSerial();
  const jobs = new Map<string, AbortController>();
  let clearing: Promise<ReminderResult> | undefined;
  let asking: Promise<void> | undefined;

  async function run(job: ReminderJob): Promise<ReminderResult> {
    const { chatId, signal } = job;
    if (!phone) return 'applied';
    for (let fails = 0; !signal?.aborted; fails += 1) {
      try {
        if (fails > 0) await sleep(RETRY_DELAYS_MS[fails - 1]!, signal);
        // A pending clear-all would undo this job, and an open permission dialog would deny it.
        if (chatId) await Promise.all([clearing, asking]);
        const result = await inTurn(() => applyPlan(phone, job));
        if (!signal?.aborted) return result;
      } catch {
        // The caller learns of a failure through the result, after the last retry.
        if (fails === RETRY_DELAYS_MS.length && !signal?.aborted) return 'failed';
      }
    }
    return 'cancelled';
  }

  function clearAllSpaceReminders(): Promise<ReminderResult> {
    for (const job of jobs.values()) job.abort();
    clearing ??= run({ plan: [] }).finally(() => {
      clearing = undefined;
    });
    return clearing;
  }

  /** The signed-in user, whose reminders are removed when the session ends. */
  function watchAccount() {
    const { userId, signal } = session();
    if (!userId || signal.aborted) return undefined;
    // Adding the same listener again has no effect.
    signal.addEventListener('abort', clearAllSpaceReminders);
    return userId;
  }

  /** Never rejects. */
  async function syncSpaceReminders(
    chatId: ChatId,
    plan: readonly ReminderPlanEntry[],
    { signal, userId }: SyncOptions = {},
  ): Promise<ReminderResult> {
    const signedIn = watchAccount();
    if (!signedIn || (userId && userId !== signedIn) || signal?.aborted) return 'cancelled';
    jobs.get(chatId)?.abort();
    const job = new AbortController();
    const cancel = () => job.abort();
    jobs.set(chatId, job);
    signal?.addEventListener('abort', cancel);
    const result = await run({ chatId, plan, signal: job.signal });
    signal?.removeEventListener('abort', cancel);
    if (jobs.get(chatId) === job) jobs.delete(chatId);
    return result;
  }

  /** Cancels the reminders of all other spaces, such as those deleted while the app was closed. */
  async function pruneSpaceReminders(chatIds: readonly ChatId[]): Promise<void> {
    const userId = watchAccount();
    if (!phone || !userId) return;
    // What can't be listed or cancelled now is tried again at the next start.
    const scheduled = await phone.scheduled().catch(() => []);
    if (watchAccount() !== userId) return;
    const isOrphan = ({ id }: { id: string }) =>
      id.startsWith(prefixOf()) && !chatIds.some((chatId) => id.startsWith(prefixOf(chatId)));
    await Promise.allSettled(scheduled.filter(isOrphan).map(({ id }) => phone.cancel(id)));
  }

  async function ask(device: Notifications) {
    try {
      const name = t('mob.push.channelMessages');
      await device.channel(REMINDER_CHANNEL, { name, importance: 'high' });
      if ((await device.permission()) === 'undetermined') await device.ask();
    } catch {
      // The task is saved all the same; its reminder is then reported as denied.
    }
  }

  return {
    watchAccount,
    syncSpaceReminders,
    clearSpaceReminders: (chatId: ChatId) => syncSpaceReminders(chatId, []),
    clearAllSpaceReminders,
    pruneSpaceReminders,
    /** Asks once. On a server without push, nothing else asks for the permission. */
    askForPermission() {
      if (phone) asking ??= ask(phone);
    },
  };
}
