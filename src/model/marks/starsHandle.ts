/** The starred list as the shell hands it to every screen. */
import type { ChatId, MessageId } from '#/base/ids';
import { createStore, type Store } from '#/base/store';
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
  stars: readonly Star[];
  isStarred(chatId: ChatId, id: MessageId): boolean;
  toggle(chat: ChatRow, message: MessageRow): void;
  remove(messages: readonly StarId[]): void;
  removeChat(chatId: ChatId): void;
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
  const isStarred = (chatId: ChatId, id: MessageId) => keys.has(starKey(chatId, id));
  return {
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

/** The stars of one account. The store holds a new handle whenever the list has changed. */
export function openStars(local: StarMeta | undefined): Store<StarsHandle> {
  const saved = local && createStars(local);
  const handle = createStore(createStarsHandle(saved, NONE, receive));
  function receive(list: Promise<Star[]>) {
    list.then(
      (stars) => handle.set(createStarsHandle(saved, stars, receive)),
      // A failed change leaves the list as it was last seen.
      () => {},
    );
  }
  handle.get().refresh();
  return handle;
}
