/**
 * Who is typing, in both directions. Others hear of the user at most every three seconds; others
 * count as typing for six seconds after their last sign.
 */

import { withRow } from '#/engine/rows';
import type { Engine, Typing } from '#/engine/types';
import { PEOPLE } from '#/model/people/people';
import { markRow } from './mergeChats';

const SHOWN_MS = 6000;
const SIGNAL_GAP_MS = 3000;
const UNKNOWN = 'Seseorang';

const firstName = (userId: string) => (PEOPLE.get(userId)?.name ?? UNKNOWN).split(' ', 1)[0];

export function createTyping(engine: Engine): Typing {
  type Timer = ReturnType<typeof setTimeout>;
  /** By chat: who types, in the order in which they began. */
  const typists = new Map<string, Map<string, Timer>>();
  const signalledAt = new Map<string, number>();

  function show(chatId: string) {
    const users = [...(typists.get(chatId)?.keys() ?? [])];
    const typing = users.map(firstName).join(', ') || undefined;
    engine.input.setChats((rows) =>
      withRow(rows, chatId, (row) =>
        markRow(row, (marked) => (marked.typing === typing ? marked : { ...marked, typing })),
      ),
    );
  }

  function remove(chatId: string, userId: string) {
    const users = typists.get(chatId);
    if (!users?.has(userId)) return;
    clearTimeout(users.get(userId));
    users.delete(userId);
    if (users.size === 0) typists.delete(chatId);
    show(chatId);
  }

  function signal(chatId: string, on: boolean) {
    engine.input.api.typing(chatId, on).catch(() => {});
  }

  return {
    typing(chatId) {
      const now = Date.now();
      if (now - (signalledAt.get(chatId) ?? Number.NEGATIVE_INFINITY) < SIGNAL_GAP_MS) return;
      signalledAt.set(chatId, now);
      signal(chatId, true);
    },
    stopTyping(chatId) {
      if (signalledAt.delete(chatId)) signal(chatId, false);
    },
    note(chatId, userId, on) {
      if (!on) {
        remove(chatId, userId);
        return;
      }
      const users = typists.get(chatId) ?? new Map<string, Timer>();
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
      signalledAt.clear();
      const chats = [...typists];
      typists.clear();
      for (const [chatId, users] of chats) {
        for (const timer of users.values()) clearTimeout(timer);
        show(chatId);
      }
    },
  };
}
