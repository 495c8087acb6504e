/**
 * Everything about an open conversation that isn't drawing: its state, its list's position, the
 * composer, and the one table of actions that rows call. It lives as long as the screen shows one
 * chat, and always reads the newest inputs.
 */
import { Keyboard } from 'react-native';
import { t } from '#/i18n/t';
import { drafts } from '#/model/chats/drafts';
import { forwardPlan } from '#/model/messages/forwarding';
import type { MessageRow } from '#/model/records';
import { toast } from '#/ui/overlays/toast';
import { type ChatStateHolder, createChatState } from './chatState';
import { type Composing, createComposing } from './composer/composing';
import { createListPosition, type ListPosition } from './list/listPosition';
import { seenMarks } from './list/seenMarks';
import { highestSeq, type UnreadMark, unreadMarkOnPhone } from './list/unreadMark';
import { tellFailed } from './menus/messageQuestions';
import type { ChatScreenProps, RowActions } from './types';

/** Until older pages that were just loaded have their rows. */
const ROWS_DRAWN_MS = 350;

export interface ChatView {
  /** The newest inputs of the screen. */
  props(): ChatScreenProps;
  update(props: ChatScreenProps): void;
  state: ChatStateHolder;
  position: ListPosition;
  composing: Composing;
  act: RowActions;
  unread?: UnreadMark;
  /** Loads the history down to a message, then goes there. */
  reveal(messageId: string): Promise<void>;
  /** True when the press closed something inside the conversation. */
  stepBack(): boolean;
  /** The screen goes: keeps what was typed and how far the chat was shown. */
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

  async function reveal(messageId: string) {
    const isWanted = position.beginJump();
    try {
      await latest.onReveal?.(messageId);
    } catch {
      return;
    }
    setTimeout(() => isWanted() && position.jumpTo(messageId), ROWS_DRAWN_MS);
  }

  return {
    props,
    update(next) {
      latest = next;
    },
    state,
    position,
    composing,
    act: createRowActions({ props, state, position, composing, reveal }),
    unread,
    reveal,
    stepBack: () => stepBack(state, composing),
    close() {
      position.stop();
      composing.stop();
      const { unread: missed, messages } = latest.chat;
      // An open chat keeps a count only of what came while nobody looked.
      const shown = missed > 0 ? 0 : highestSeq(messages);
      if (shown > 0) seen.set(chat.id, Math.max(shown, seen.get(chat.id) ?? 0));
      drafts.publish();
    },
  };
}

type Parts = Pick<ChatView, 'props' | 'state' | 'position' | 'composing' | 'reveal'>;

function createRowActions({ props, state, position, composing, reveal }: Parts): RowActions {
  return {
    react: (message, emoji) => props().onReact(message.id, emoji),
    reply: (message) => composing.reply(message),
    menu(message, href) {
      // There is nothing yet that one could do with it.
      if (message.from === 'me' && message.status === 'sending') return;
      Keyboard.dismiss();
      state.patch({ menu: { message, href } });
    },
    retry: (message) => props().onRetry?.(message),
    failed: (message) => tellFailed(props(), message),
    cancelUpload: (message) => props().onCancelUpload?.(message),
    grow: position.grow,
    quote: (replied) => position.jumpTo(replied.id),
    revealReply: (messageId) => void reveal(messageId),
    profile(userId) {
      Keyboard.dismiss();
      props().onProfile?.({ kind: 'person', userId, chatId: props().chat.id });
    },
    togglePicked: (message) => togglePicked(state, message),
  };
}

function togglePicked(state: ChatStateHolder, message: MessageRow) {
  const { picked = [] } = state.get();
  if (!forwardPlan(message)) {
    toast(t('mob.chat.cannotForward'));
    return;
  }
  const without = picked.filter((id) => id !== message.id);
  state.patch({ picked: without.length < picked.length ? without : [...picked, message.id] });
}

function stepBack(state: ChatStateHolder, { leaveEdit }: Composing): boolean {
  const { picked, editing } = state.get();
  if (picked) {
    state.patch({ picked: undefined });
    return true;
  }
  if (!editing) return false;
  leaveEdit();
  return true;
}
