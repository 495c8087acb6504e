/** The app's one reminder queue. It outlives accounts, because it cleans up after them. */
import { auth } from '#/net/clients';
import { notifications } from '#/platform/notifications';
import { createReminderQueue } from './reminderQueue';

export const taskReminders = createReminderQueue(notifications, () => auth.session());
