/**
 * Keeps one user's announcements current while the app is visible, and remembers dismissed ones.
 */

import type { Off } from '#/base/listeners';
import { createStore, patch } from '#/base/store';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { Announcement } from '#/net/types';
import {
  ANNOUNCEMENTS_EVERY_MS,
  ANNOUNCEMENTS_MIN_GAP_MS,
  keptClosed,
  parseClosed,
  visibleAnnouncements,
} from './announcements';

export interface AnnouncementSource {
  load(): Promise<Announcement[]>;
  /** The ids that the user closed. */
  closed: { get(): Promise<string | null>; set(text: string): Promise<void> };
  isVisible(): boolean;
  onVisible(listener: () => void): Off;
}

export function createAnnouncementBoard(source: AnnouncementSource) {
  const state = createStore({ announcements: [] as Announcement[], closed: [] as string[] });

  function remember(ids: string[]) {
    patch(state, { closed: ids });
    // If saving fails, the announcement only shows again after a restart.
    source.closed.set(JSON.stringify(ids)).catch(() => {});
  }

  return {
    subscribe: state.subscribe,
    items(now = Date.now()) {
      const { announcements, closed } = state.get();
      return visibleAnnouncements(announcements, closed, now);
    },
    close: (id: string) => remember([...state.get().closed.filter((other) => other !== id), id]),
    /** For one signed-in user; the returned function ends it and forgets what was shown. */
    run(): Off {
      let isOpen = true;
      let gap = NO_WAIT;

      async function ask() {
        if (!isOpen || !source.isVisible() || isWaiting(gap)) return;
        gap = waitFor(ANNOUNCEMENTS_MIN_GAP_MS);
        // After a failure the current announcements stay until the next poll.
        const loaded = await source.load().catch(() => null);
        if (!isOpen || !loaded) return;
        patch(state, { announcements: loaded });
        const { closed } = state.get();
        const kept = keptClosed(closed, loaded);
        if (kept.length < closed.length) remember(kept);
      }

      async function start() {
        // If the list is unreadable, dismissed announcements show again.
        const stored = await source.closed.get().catch(() => null);
        if (!isOpen) return;
        patch(state, { closed: parseClosed(stored) });
        await ask();
      }

      void start();
      const timer = setInterval(ask, ANNOUNCEMENTS_EVERY_MS);
      const stopListening = source.onVisible(ask);
      return () => {
        isOpen = false;
        clearInterval(timer);
        stopListening();
        patch(state, { announcements: [] });
      };
    },
  };
}
