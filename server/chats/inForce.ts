/** A chat's effective retention, storage and protection, derived from its members' settings. */
import type { Account, Chat, Member, State, Storage } from '../types';

const accountOf = (state: State, userId: string) => state.accounts.get(userId) as Account;

export function storageOf(state: State, chat: Chat, member: Member): Storage {
  if (chat.kind === 'channel' || chat.kind === 'space') return 'server';
  return member.storage ?? accountOf(state, member.userId).privacy.storage;
}

/** This member's own retention in seconds; 0 keeps messages for ever. */
export function ownRetention(state: State, chat: Chat, member: Member): number {
  if (chat.kind !== 'direct') return chat.retention;
  return member.retention ?? accountOf(state, member.userId).privacy.retention;
}

/** In a direct chat the shorter non-zero period applies. */
export function retentionOf(state: State, chat: Chat): number {
  const periods = [...chat.members.values()].map((member) => ownRetention(state, chat, member));
  const shortest = Math.min(...periods.filter((period) => period > 0));
  return Number.isFinite(shortest) ? shortest : 0;
}

export function isProtected(chat: Chat): boolean {
  if (chat.kind !== 'direct') return chat.protect;
  return [...chat.members.values()].some((member) => member.protect);
}
