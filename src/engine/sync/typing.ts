/**
 * Typing indicators in both directions. The user's signal is sent at most every three seconds, and
 * another member is shown as typing for six seconds after their last signal.
 */

import type { ChatId, UserId } from '#/base/ids';
import { isWaiting, type Wait, waitFor } from '#/base/wait';
import { withRow } from '#/engine/rows';
import type { Engine, Typing } from '#/engine/types';
import { PEOPLE } from '#/model/people/people';
import { markRow } from './mergeChats';

const SHOWN_MS = 6000;
const SIGNAL_GAP_MS = 3000;
const UNKNOWN_NAME = 'Seseorang';

const firstName = (userId: UserId) => (PEOPLE.get(userId)?.name ?? UNKNOWN_NAME).split(' ', 1)[0];

export function createTyping(engine: Engine): Typing {
  type Timer = ReturnType<typeof setTimeout>;
  /** By chat: who types, in the order in which they began. */
  const typists = new Map<ChatId, Map<UserId, Timer>>();
  const signalGaps = new Map<ChatId, Wait>();

  function show(chatId: ChatId) {
    const users = [...(typists.get(chatId)?.keys() ?? [])];
    const typing = users.map(firstName).join(', ') || undefined;
    engine.input.setChats((rows) =>
      withRow(rows, chatId, (row) =>
        markRow(row, (marked) => (marked.typing === typing ? marked : { ...marked, typing })),
      ),
    );
  }

  function remove(chatId: ChatId, userId: UserId) {
    const users = typists.get(chatId);
    if (!users?.has(userId)) return;
    clearTimeout(users.get(userId));
    users.delete(userId);
    if (users.size === 0) typists.delete(chatId);
    show(chatId);
  }

  function signal(chatId: ChatId, on: boolean) {
    if (!engine.input.enabled) return;
    engine.input.api.typing(chatId, on).catch(() => {
      // The signal is only a hint, and it expires by itself on the other side.
    });
  }

  return {
    typing(chatId) {
      if (isWaiting(signalGaps.get(chatId))) return;
      signalGaps.set(chatId, waitFor(SIGNAL_GAP_MS));
      signal(chatId, true);
    },
    stopTyping(chatId) {
      if (signalGaps.delete(chatId)) signal(chatId, false);
    },
    noteTyping(chatId, userId, on) {
      if (!on) {
        remove(chatId, userId);
        return;
      }
      const users = typists.get(chatId) ?? new Map<UserId, Timer>();
      typists.set(chatId, users);
      const isNew = !users.has(userId);
      clearTimeout(users.get(userId));
      users.set(
        userId,
        setTimeout(() => remove(chatId, userId), SHOWN_MS),
      );
      if (isNew) show(chatId);
    },
    clear() {
      signalGaps.clear();
      const chats = [...typists];
      typists.clear();
      for (const [chatId, users] of chats) {
        for (const timer of users.values()) clearTimeout(timer);
        show(chatId);
      }
    },
  };
}
