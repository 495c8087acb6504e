/** Helps messages that are scheduled on this device to go out on time. */
import type { Feature } from '#/app/feature';
import {
  setScheduleSender,
  syncScheduleReminders,
  wakeForSchedule,
} from '#/engine/schedule/scheduleReminders';

export const scheduling: Feature = {
  startAccount({ userId, engine, events, onEnd }) {
    if (!userId) return;
    setScheduleSender(engine.snapshot().sendDueScheduled);
    onEnd(
      () => setScheduleSender(),
      events.deviceSchedule.subscribe((waiting) => {
        syncScheduleReminders(waiting);
        wakeForSchedule(waiting);
      }),
    );
  },
};
