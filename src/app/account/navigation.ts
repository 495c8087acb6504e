/**
 * Where the user is: the tab, the open chat, profiles and a picture above them. Screens and links
 * from outside navigate through these operations. Only the tab survives a change of language.
 */

import type { ChatId, MessageId } from '#/base/ids';
import { createStore, patch, type Store } from '#/base/store';
import type { ChatOperations } from '#/engine/liveChats.types';
import { withRow } from '#/engine/rows';
import { watchOpenChat } from '#/engine/sync/openChatWatch';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow } from '#/model/records';
import { chatLeaving } from '#/ui/frame/backHolder';
import type { TabId } from '#/ui/frame/TabBar';
import type { ZoomTarget } from '#/ui/pictures/PhotoZoom';
import { getSpaceNavPref } from '#/ui/prefs/spaceNavPref';
import { listTabOf } from './listedChats';

export interface NavigationState {
  tab: TabId;
  openId?: ChatId;
  /** Of the open chat, at the moment it was opened. */
  unreadAtOpen?: number;
  /** The open chat scrolls there. */
  jumpToId?: MessageId;
  /** The contacts tab opens with its search field focused. */
  focusFind?: boolean;
  /** The last one is shown. */
  profiles: readonly ProfileTarget[];
  zoom?: ZoomTarget;
  /** The open chat shows its settings, or their members page, as soon as it appears. */
  settingsOnOpen?: true | 'members';
  /** The open chat that vanished from the list, until the user has read about it. */
  goneId?: ChatId;
}

export interface NavigationOptions {
  chats: Store<ChatRow[]>;
  operations(): Pick<ChatOperations, 'markRead'>;
  isSignedIn(): boolean;
  isLocked(): boolean;
}

export type Navigation = ReturnType<typeof createNavigation>;

const NO_CHAT = {
  openId: undefined,
  unreadAtOpen: undefined,
  jumpToId: undefined,
  settingsOnOpen: undefined,
};

let lastTab: TabId = 'chats';

export function forgetLastTab(): void {
  lastTab = 'chats';
}

export function createNavigation({ chats, operations, isSignedIn, isLocked }: NavigationOptions) {
  const state = createStore<NavigationState>({ tab: lastTab, profiles: [] });
  /** Chats that the user is leaving. No notice is shown when they vanish. */
  const leaving = new Set<ChatId>();
  let wasLive = false;

  const rowOf = (chatId?: ChatId) => chats.get().find(({ id }) => id === chatId);

  function watch() {
    const { openId, goneId } = state.get();
    const seen = watchOpenChat({ wasLive, goneId }, openId, chats.get(), isSignedIn());
    wasLive = seen.wasLive;
    const needsNotice = !seen.close || !leaving.has(openId!);
    const next = { ...(seen.close && NO_CHAT), goneId: needsNotice ? seen.goneId : goneId };
    if (seen.close || next.goneId !== goneId) patch(state, next);
  }
  chats.subscribe(watch);
  state.subscribe(watch);

  function markRead(chatId: ChatId) {
    const row = rowOf(chatId);
    if (!row || isLocked()) return;
    if (row.unread) chats.change((rows) => withRow(rows, chatId, (old) => ({ ...old, unread: 0 })));
    if (row.live && !row.removed && row.type !== 'space') operations().markRead(chatId);
  }

  const close = () => patch(state, NO_CHAT);
  function closeIfOpen(chatId: ChatId) {
    if (state.get().openId === chatId) close();
  }

  /** Calls `next` before the open chat makes way, or after a question if that would lose something. */
  function leaveChat(next: () => void) {
    if (chatLeaving.current) chatLeaving.current(next);
    else next();
  }

  function open(chatId: ChatId, messageId?: MessageId, settingsOnOpen?: true | 'members') {
    const isOpen = state.get().openId === chatId;
    const go = () => show(chatId, messageId, settingsOnOpen);
    if (isOpen) go();
    else leaveChat(go);
  }

  function show(chatId: ChatId, messageId?: MessageId, settingsOnOpen?: true | 'members') {
    const row = rowOf(chatId);
    // A chat that was just created may not be listed yet.
    if (!row && !isSignedIn()) return;
    const unreadAtOpen = row?.unread ?? 0;
    markRead(chatId);
    // The flag still describes the previous chat.
    wasLive = false;
    const tab = listTabOf(row, getSpaceNavPref());
    // A tapped notification can open a chat from anywhere, and these would cover it.
    const uncovered = { profiles: [], zoom: undefined, focusFind: false };
    const jumpToId = row?.type === 'space' ? undefined : messageId;
    const chat = { openId: chatId, unreadAtOpen, settingsOnOpen, jumpToId };
    patch(state, { ...NO_CHAT, ...uncovered, ...chat, tab });
  }

  /** Switching to a list tab closes the open row if it belongs to the other list. */
  function toTab(tab: TabId) {
    const isList = tab === 'chats' || tab === 'spaces';
    const closes = isList && listTabOf(rowOf(state.get().openId), getSpaceNavPref()) !== tab;
    if (closes) leaveChat(() => patch(state, { ...NO_CHAT, tab, focusFind: false }));
    else patch(state, { tab, focusFind: false });
  }

  return {
    state,
    /** The next shell of this process starts on the current tab. */
    rememberTab() {
      lastTab = state.get().tab;
    },
    open: (chatId: ChatId, messageId?: MessageId) => open(chatId, messageId),
    openSettings: (chatId: ChatId, page: true | 'members' = true) => open(chatId, undefined, page),
    settingsOpened: () => patch(state, { settingsOnOpen: undefined }),
    close,
    closeIfOpen,
    markRead,
    /** Runs `work`, which removes the chat from the list, without a notice that it vanished. */
    async leave(chatId: ChatId, work: () => Promise<unknown>) {
      leaving.add(chatId);
      try {
        await work();
        closeIfOpen(chatId);
      } finally {
        leaving.delete(chatId);
      }
    },
    /** The app was unlocked: now the user sees the open chat. */
    seeOpenChat() {
      const { openId } = state.get();
      if (openId) markRead(openId);
    },
    jumped: () => patch(state, { jumpToId: undefined }),
    toTab,
    findPeople: () => patch(state, { tab: 'contacts', focusFind: true }),
    dismissGone: () => patch(state, { goneId: undefined }),

    showProfile: (target: ProfileTarget) => patch(state, { profiles: [target] }),
    pushProfile: (target: ProfileTarget) =>
      state.change((now) => ({ ...now, profiles: [...now.profiles, target] })),
    closeProfile: () => state.change((now) => ({ ...now, profiles: now.profiles.slice(0, -1) })),
    zoom: (zoom?: ZoomTarget) => patch(state, { zoom }),
    closeProfiles: () => patch(state, { profiles: [] }),
  };
}
