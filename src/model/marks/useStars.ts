/** The starred list as the shell hands it to every screen. */
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { ChatRow, MessageRow } from '#/model/records';
import {
  canStar,
  createStars,
  type Star,
  type StarId,
  type StarMeta,
  type StarStore,
  starKey,
} from './stars';

export interface StarsHandle {
  /** False while there is no store to save stars in. */
  available: boolean;
  stars: readonly Star[];
  isStarred(chatId: string, id: string): boolean;
  toggle(chat: ChatRow, message: MessageRow): void;
  remove(messages: readonly StarId[]): void;
  removeChat(chatId: string): void;
  refresh(): void;
}

const NONE: readonly Star[] = [];

/** `receive` is given the promise of the list that each operation produces. */
export function createStarsHandle(
  store: StarStore | undefined,
  stars: readonly Star[],
  receive: (list: Promise<Star[]>) => void,
): StarsHandle {
  const keys = new Set(stars.map((star) => starKey(star.chatId, star.id)));
  const isStarred = (chatId: string, id: string) => keys.has(starKey(chatId, id));
  return {
    available: store !== undefined,
    stars,
    isStarred,
    toggle(chat, message) {
      if (!store) return;
      if (isStarred(chat.id, message.id)) receive(store.remove([[chat.id, message.id]]));
      else if (canStar(chat, message)) {
        const at = new Date().toISOString();
        receive(store.add({ chatId: chat.id, id: message.id, seq: message.seq!, at }));
      }
    },
    remove(messages) {
      if (store && messages.length > 0) receive(store.remove(messages));
    },
    removeChat: (chatId) => void (store && receive(store.removeChat(chatId))),
    refresh: () => void (store && receive(store.list())),
  };
}

export function useStars(local: StarMeta | null | undefined): StarsHandle {
  const store = useMemo(() => (local ? createStars(local) : undefined), [local]);
  const [loaded, setLoaded] = useState<{ store?: StarStore; stars: readonly Star[] }>({
    stars: NONE,
  });
  const receive = useCallback(
    (list: Promise<Star[]>) => {
      // A failed change leaves the list as it was last seen.
      list.then((stars) => setLoaded({ store, stars })).catch(() => {});
    },
    [store],
  );
  useEffect(() => {
    if (store) receive(store.list());
  }, [store, receive]);
  // A list that arrives late for the previous account must not be shown for this one.
  const stars = loaded.store === store ? loaded.stars : NONE;
  return useMemo(() => createStarsHandle(store, stars, receive), [store, stars, receive]);
}
