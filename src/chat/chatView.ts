/**
 * The logic of an open conversation: its view state, the list's position, the composer, the open
 * sheet and the actions that rows call. It lives as long as the screen shows one chat, and always
 * reads the screen's latest props.
 */

import { Keyboard } from 'react-native';
import type { MessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { patch } from '#/base/store';
import { showsUnread } from '#/model/chats/chatRules';
import { drafts } from '#/model/chats/drafts';
import type { ChatRow } from '#/model/records';
import { type ChatStore, createChatState } from './chatState';
import { type Composing, createComposing } from './composer/composing';
import { createListPosition, type ListPosition } from './list/listPosition';
import { createMessageCallbacks } from './list/messageCallbacks';
import { createOlderSeek } from './list/olderSeek';
import { seenMarks } from './list/seenMarks';
import { highestSeq, type UnreadMark, unreadMarkOnPhone } from './list/unreadMark';
import { type ChatSearch, createChatSearch } from './search/chatSearch';
import type { ChatSheet, SheetKind } from './sheets/chatSheet';
import type { ChatScreenProps, MessageCallbacks } from './types';
import { createVoiceMessage, type VoiceMessage } from './voice/voiceMessage';

/** Time for pages that were just loaded to be rendered. */
const ROWS_RENDERED_MS = 350;

export interface ChatView {
  /** The screen's latest props. */
  props(): ChatScreenProps;
  update(props: ChatScreenProps): void;
  state: ChatStore;
  position: ListPosition;
  composing: Composing;
  voice: VoiceMessage;
  search: ChatSearch;
  act: MessageCallbacks;
  unread?: UnreadMark;
  /** Dismisses the keyboard and opens the sheet in place of any that is open. */
  openSheet(sheet: ChatSheet): void;
  /** Closes the open sheet if it is of this kind. */
  closeSheet(kind: SheetKind): void;
  /** Loads older pages until the message is there, then jumps to it. */
  reveal(messageId: MessageId): Promise<void>;
  /** Handles the back button. True when it closed something inside the conversation. */
  stepBack(): boolean;
  /** Calls `next`, after a question if an edit or a recording would be lost. */
  leave(next: () => void): void;
  /** Called on unmount: publishes the draft and remembers how far the chat was shown. */
  close(): void;
}

export function createChatView(first: ChatScreenProps): ChatView {
  let latest = first;
  const props = () => latest;
  const { chat, jumpToId, unreadAtOpen } = first;
  const seen = seenMarks();
  const unread = unreadMarkOnPhone(chat, seen.get(chat.id), unreadAtOpen);
  const text = drafts.get(chat.id);
  const state = createChatState({ text, cursor: text.length });
  const position = createListPosition(state, Boolean(unread && !jumpToId));
  const composing = createComposing(state, props, position);
  const seekOlder = createOlderSeek(state, props);
  const voice = createVoiceMessage(props, position);

  async function reveal(messageId: MessageId) {
    const isWanted = position.beginJump();
    const isLoaded = (now: ChatRow) => now.messages.some(({ id }) => id === messageId);
    if (!(await seekOlder(isWanted, isLoaded))) return;
    await sleep(ROWS_RENDERED_MS);
    if (isWanted()) position.jumpTo(messageId);
  }

  function openSheet(sheet: ChatSheet) {
    Keyboard.dismiss();
    patch(state, { sheet });
  }

  const core = { props, state, position, composing, reveal, openSheet };
  return {
    ...core,
    update(next) {
      latest = next;
    },
    search: createChatSearch(state, () => latest.chat.messages, position.jumpTo, seekOlder),
    act: createMessageCallbacks(core),
    voice,
    unread,
    closeSheet(kind) {
      if (state.get().sheet?.kind === kind) patch(state, { sheet: undefined });
    },
    stepBack: () => stepBack(state, composing) || voice.askBeforeLeaving(latest.onBack),
    leave: (next) =>
      composing.leaveEdit(() => {
        if (!voice.askBeforeLeaving(next)) next();
      }),
    close() {
      position.stop();
      composing.stop();
      voice.close();
      const { unread: missed, messages, live, loadedSeq, rev } = latest.chat;
      const isShown = !live || loadedSeq >= rev || showsUnread(latest.chat, unreadAtOpen ?? 0);
      // An open chat only has an unread count if messages arrived while the app was hidden or locked.
      const shown = missed > 0 || !isShown ? 0 : highestSeq(messages);
      if (shown > 0) seen.set(chat.id, Math.max(shown, seen.get(chat.id) ?? 0));
      drafts.publish();
    },
  };
}

function stepBack(state: ChatStore, { leaveEdit }: Composing): boolean {
  const { search, picked, editing } = state.get();
  if (search) patch(state, { search: undefined });
  else if (picked) patch(state, { picked: undefined });
  else if (editing) leaveEdit();
  else return false;
  return true;
}
