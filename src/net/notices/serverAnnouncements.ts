/** The active server's announcements for the chat list. */
import { useEffect, useReducer } from 'react';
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
    get: () => secureStore.get(scoped(CLOSED)),
    set: (text) => secureStore.set(scoped(CLOSED), text),
  },
  isVisible: () => appLife.state() === 'active',
  onVisible: (listener) =>
    appLife.onState((state) => {
      if (state === 'active') listener();
    }),
};

export const createServerAnnouncements = () => createAnnouncementBoard(serverSource);

export function useServerAnnouncements(board: ReturnType<typeof createAnnouncementBoard>): {
  items: Announcement[];
  onClose(id: string): void;
} {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    // The first answer may have arrived between rendering and subscribing.
    redraw();
    return board.subscribe(redraw);
  }, [board]);
  // Read on every render, because an announcement may have expired since the last one.
  return { items: board.items(), onClose: board.close };
}
