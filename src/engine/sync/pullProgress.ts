/**
 * After a long absence a pass can take minutes. Meanwhile this shows the chats that are stored already,
 * at most once a second. The end of the pass publishes all rows.
 */
import type { ChatId } from '#/base/ids';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import { markOpenChat } from '#/engine/reads/readMarks';
import { withPendingReads } from '#/engine/reads/readQueue';
import { mapKeeping } from '#/engine/rows';
import type { Engine } from '#/engine/types';
import { toChat } from '#/model/chats/chatRow';
import type { Conversation } from '#/model/records';
import { createTicker } from '#/net/stream/syncLoop';
import { withLastMessage, withNewestStored } from './mergeMessages';
import type { SyncRun } from './runState';
import { shownChat } from './showRows';

const SHOW_EVERY_MS = 1000;
/** By then most passes have ended and show everything at once. The open chat doesn't wait for that. */
const CLOSED_CHAT_MS = 250;
const OPEN_CHAT_MESSAGES = 100;

export interface PullProgress {
  /** New messages of this chat have been stored. */
  add(chat: Conversation): void;
  stop(): void;
}

export function createPullProgress(engine: Engine, run: SyncRun): PullProgress {
  const pulled = new Map<ChatId, Conversation>();
  const ticker = createTicker(() => void show());
  let gap = NO_WAIT;
  let isStopped = false;

  /** Only adds messages, because the user may have changed the rest of a row since the pass began. */
  async function show() {
    const { activeId = '', local, meId = '' } = engine.input;
    const chats = [...pulled.values()];
    const isOpenPulled = pulled.has(activeId);
    pulled.clear();
    gap = waitFor(SHOW_EVERY_MS);
    // If the store fails, the open chat only gets its last message until the pass has ended.
    const read = isOpenPulled && local?.list(activeId, OPEN_CHAT_MESSAGES).catch(() => []);
    const opened = (await read) || [];
    if (isStopped || run.signal.aborted) return;
    const { reads } = engine.queues;
    // The user sees these messages now, and may close the chat before the pass has ended.
    const isSeen = opened.length > 0 && engine.input.activeId === activeId;
    if (isSeen) void markOpenChat(engine, run, false);
    const shown = new Map(
      withPendingReads(chats, reads.pending()).map((chat) => [chat.id, shownChat(engine, chat)]),
    );
    // Before the first pass has ended, a chat that is opened is shown together with this list.
    run.restoredList = run.restoredList?.map((chat) => shown.get(chat.id) ?? chat);
    engine.input.setChats((rows) => {
      const next = mapKeeping(rows, (row) => {
        const chat = shown.get(row.id);
        if (!chat) return row;
        const old = row.id === activeId ? withNewestStored(row, opened, meId, chat) : row;
        const { activity, listTime, unread } = toChat(chat, meId);
        const moved = activity > row.activity && { activity, listTime };
        return { ...withLastMessage(old, chat, meId), unread, ...moved };
      });
      return engine.state.unanswered.layOver(next, rows);
    });
  }

  return {
    add(chat) {
      pulled.set(chat.id, chat);
      if (chat.id === engine.input.activeId) ticker.arm(msLeft(gap));
      else if (!ticker.pending) ticker.arm(Math.max(msLeft(gap), CLOSED_CHAT_MS));
    },
    stop() {
      isStopped = true;
      ticker.cancel();
    },
  };
}
