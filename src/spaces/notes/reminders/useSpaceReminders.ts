/** Keeps the reminders of the open notes space in step with its tasks. */
import { useEffect } from 'react';
import type { ChatId, UserId } from '#/base/ids';
import { appLife } from '#/platform/appLife';
import { planReminders } from '#/spaces/core/notes/taskQueries';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { NotesState } from '#/spaces/core/types';
import { taskReminders } from './taskReminders';

const AFTER_CHANGE_MS = 400;

export function useSpaceReminders(
  chatId: ChatId,
  meId: UserId,
  { state, ready }: SpaceHandle<NotesState>,
) {
  useEffect(() => {
    // The empty state of a space that is still loading would cancel all its reminders.
    if (!ready) return;
    const current = new AbortController();
    const sync = () =>
      void taskReminders.syncSpaceReminders(chatId, planReminders(state, meId, Date.now()), {
        signal: current.signal,
        userId: meId,
      });
    const timer = setTimeout(sync, AFTER_CHANGE_MS);
    const off = appLife.onState((now) => now === 'active' && sync());
    return () => {
      clearTimeout(timer);
      current.abort();
      off();
    };
  }, [chatId, meId, state, ready]);
}
