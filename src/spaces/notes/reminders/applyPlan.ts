/**
 * Brings the phone's scheduled task reminders in line with a plan. Their texts name neither the
 * task nor the space, because they show on the lock screen.
 */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { Notifications } from '#/platform/notifications.types';
import type { ReminderPlanEntry } from '#/spaces/core/notes/taskQueries';

export const REMINDER_CHANNEL = 'messages';

/** The beginning of the ids of one space's reminders, or of all task reminders. */
export const prefixOf = (chatId?: ChatId) => (chatId ? `qm-task-${chatId}-` : 'qm-task-');

export interface ReminderJob {
  /** Without it the job covers every space. */
  chatId?: ChatId;
  plan: readonly ReminderPlanEntry[];
  signal?: AbortSignal;
}

/** "denied": outdated reminders were removed, but new ones need the notification permission. */
export async function applyPlan(
  phone: Notifications,
  { chatId, plan, signal }: ReminderJob,
): Promise<'applied' | 'denied'> {
  async function step<V>(call: () => Promise<V>): Promise<V> {
    if (signal?.aborted) throw abortError('reminder plan cancelled');
    return call();
  }
  const prefix = prefixOf(chatId);
  const isOurs = ({ id }: { id: string }) => id.startsWith(prefix);
  const isAhead = (at: number) => Number.isFinite(at) && at > Date.now();
  const wanted = new Map(
    plan.filter(({ at }) => isAhead(at)).map(({ taskId, at }) => [prefix + taskId, at]),
  );

  const missing = new Map(wanted);
  for (const { id, data } of (await step(phone.scheduled)).filter(isOurs)) {
    if (wanted.has(id) && wanted.get(id) === data?.qmReminderAt) missing.delete(id);
    else await step(() => phone.cancel(id));
  }
  for (const { id } of (await step(phone.shown)).filter(isOurs)) {
    if (!wanted.has(id)) await step(() => phone.dismiss(id));
  }
  if (missing.size > 0 && (await step(phone.permission)) !== 'granted') return 'denied';

  const texts = { title: t('mob.space.reminderTitle'), body: t('mob.space.reminderBody') };
  for (const [id, at] of missing) {
    const data = { type: 'message', conversationId: chatId, kind: 'task', qmReminderAt: at };
    if (isAhead(at))
      await step(() => phone.schedule({ id, ...texts, at, data, channel: REMINDER_CHANNEL }));
  }
  return 'applied';
}
