/**
 * Who is online. The list says so when it is read, and the event stream from then on. Without a
 * connection nobody knows, so nobody is shown as online.
 */
import type { UserId } from '#/base/ids';
import { mapKeeping } from '#/engine/rows';
import type { Engine } from '#/engine/types';
import type { ChatRow, Conversation } from '#/model/records';

const KEY = 'presence/';

/** Laid over what passes show, because a pass may have read the list before the event. */
export function showPresence(engine: Engine, user: UserId, on: boolean, at = Date.now()): void {
  const { knownChats, restoredChats } = engine.state;
  const chats = knownChats.size > 0 ? knownChats : restoredChats;
  for (const { id, kind, members } of chats.values()) {
    if (kind !== 'direct' || !members.some(({ userId }) => userId === user)) continue;
    const change = (row: ChatRow): ChatRow => {
      if (on && row.online) return row;
      const { online: _, lastSeenAt: __, ...rest } = row;
      return on ? { ...rest, online: true } : { ...rest, lastSeenAt: at };
    };
    engine.showChange(KEY + user, id, change).answered();
  }
}

/** The next pass that reaches the server brings the dots back. */
export function forgetPresence({ input, state }: Engine): void {
  state.unanswered.dropAll(KEY);
  input.setChats((rows) =>
    mapKeeping(rows, (row) => {
      if (!row.online) return row;
      const { online: _, ...rest } = row;
      return rest;
    }),
  );
  state.outdated.rowsChanged();
}

/** For a record that was saved in an earlier run. */
export function withoutPresence(chat: Conversation): Conversation {
  if (chat.kind !== 'direct') return chat;
  return { ...chat, members: chat.members.map(({ online: _, ...member }) => member) };
}
