/**
 * Who is online. The list says so when it is read, and the event stream from then on. Without a
 * connection nobody knows, so nobody is shown as online.
 */
import type { UserId } from '#/base/ids';
import { mapKeeping } from '#/engine/rows';
import type { Engine } from '#/engine/types';
import type { Conversation } from '#/model/records';
import { markRow } from './mergeChats';

export function showPresence(engine: Engine, user: UserId, on: boolean, at = Date.now()): void {
  engine.input.setChats((rows) =>
    mapKeeping(rows, (row) => {
      const isTheirs = row.type === 'private' && row.live && row.memberIds.includes(user);
      if (!isTheirs || (on && row.online)) return row;
      return markRow(row, ({ online: _, lastSeenAt: __, ...rest }) =>
        on ? { ...rest, online: true } : { ...rest, lastSeenAt: at },
      );
    }),
  );
}

/** The next pass that reaches the server brings the dots back. */
export function forgetPresence({ input, state }: Engine): void {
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
