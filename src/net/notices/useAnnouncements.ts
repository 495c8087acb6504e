/** The active server's announcements for the chat list. */
import { useEffect, useReducer, useState } from 'react';
import { scoped } from '#/base/serverList';
import { chatApi } from '#/net/clients';
import type { Announcement } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { secureStore } from '#/platform/secureStore';
import { type AnnouncementSource, createAnnouncementBoard } from './announcementBoard';

const CLOSED = 'qm-announcements-closed';

const serverSource: AnnouncementSource = {
  load: chatApi.announcements,
  closed: {
    // The name is scoped at each access and not once at loading, so it can follow a change of the
    // active server.
    get: () => secureStore.get(scoped(CLOSED)),
    set: (text) => secureStore.set(scoped(CLOSED), text),
  },
  isVisible: () => appLife.state() === 'active',
  // Passes on only changes to the active state, since the board needs to ask again just then.
  onVisible: (listener) =>
    appLife.onState((state) => {
      if (state === 'active') listener();
    }),
};

/**
 * The board is built from the source of the first render and kept; a different source passed later
 * has no effect.
 */
export function useAnnouncements(
  source: AnnouncementSource,
  userId: string | undefined,
): { items: Announcement[]; close(id: string): void } {
  const [board] = useState(() => createAnnouncementBoard(source));
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => board.subscribe(redraw), [board]);
  // A new user id ends the earlier run, which empties the list, before the next one starts. While
  // the id is undefined nothing is loaded.
  useEffect(() => (userId === undefined ? undefined : board.run()), [board, userId]);
  // Read on every render, because an announcement may have expired since the last one.
  return { items: board.items(), close: board.close };
}

export const useServerAnnouncements = (userId: string | undefined) =>
  useAnnouncements(serverSource, userId);
