/**
 * Applies a change to a chat's settings. If the effective settings change, it posts system messages
 * and makes the affected devices refetch. Returns false if they didn't and nobody was notified.
 */
import { changed } from '../core/events';
import { notice } from '../messages/posting';
import type { Account, Chat, Member, State } from '../types';
import { isProtected, retentionOf, storageOf } from './inForce';

export function changeChoices(state: State, chat: Chat, by: Account, change: () => void): boolean {
  const { rev } = chat;
  const members = [...chat.members.values()];
  const before = { retention: retentionOf(state, chat), protect: isProtected(chat) };
  const storageBefore = members.map((member) => storageOf(state, chat, member));
  change();

  const retention = retentionOf(state, chat);
  if (retention !== before.retention) notice(state, chat, by.id, `retention:${retention}`);
  const protect = isProtected(chat);
  if (protect !== before.protect)
    notice(state, chat, by.id, protect ? 'protect:on' : 'protect:off');

  let moved = false;
  for (const [index, member] of members.entries()) {
    const storage = storageOf(state, chat, member);
    if (storage === storageBefore[index]) continue;
    moved = true;
    setRefetch(state, chat, member, storage === 'device');
  }
  if (moved) changed(state, chat, { history: false });
  return moved || chat.rev > rev;
}

/**
 * A device may be missing messages older than its newest one, so it must fetch everything again.
 */
function setRefetch(state: State, chat: Chat, member: Member, on: boolean): void {
  for (const device of state.accounts.get(member.userId)?.devices.values() ?? []) {
    if (on && chat.messages.length > 0) device.refetch.add(chat.id);
    else device.refetch.delete(chat.id);
  }
}
