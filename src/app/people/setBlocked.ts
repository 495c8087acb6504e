import type { Account } from '#/app/account/account';
import type { UserId } from '#/base/ids';

/** Blocks or unblocks a person, and shows it in the chat with them if there is one. */
export function setBlocked({ chats, engine }: Account, userId: UserId, blocked: boolean) {
  const direct = chats.get().find((row) => row.type === 'private' && row.memberIds[0] === userId);
  return engine.snapshot().setBlocked(direct?.id ?? '', userId, blocked);
}
