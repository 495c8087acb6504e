/** Making, finding and deleting accounts, and the two-step password. */

import { removeChat, removeMember } from '../chats/membership';
import { serverId } from '../core/ids';
import { refuse } from '../core/refusal';
import { eraseMessage } from '../messages/changes';
import { isSpace } from '../spaces/access';
import { removeDeletedAccount } from '../spaces/roster';
import type { Account, Privacy, State } from '../types';
import { endSession } from './sessions';

/** New accounts keep their chats on the server, so that messages show before any device work. */
const firstPrivacy: Privacy = {
  presence: 'contacts',
  calls: 'contacts',
  photo: 'contacts',
  readReceipts: true,
  find: 'everyone',
  storage: 'server',
  retention: 0,
};

/**
 * Creates, finds and deletes the accounts in `state.accounts`, and guards them with the password
 * and fresh sign-in checks that other handlers call first. Lookups scan all accounts, and nothing
 * here enforces unique contacts or usernames, so callers look for a holder before they write one.
 * A contact is either a phone or an e-mail address, told apart by its key.
 */
export type Contact = { phone: string } | { email: string };

/**
 * `known` overrides the defaults. Privacy is merged separately after it, so a partial privacy
 * fills up from firstPrivacy instead of replacing it.
 */
export function createAccount(state: State, known: Partial<Account>): Account {
  const account: Account = {
    id: serverId('u'),
    createdAt: state.clock.now(),
    wrongPasswords: 0,
    lockedUntil: 0,
    blocked: new Set(),
    devices: new Map(),
    lost: new Map(),
    wantsFreshSignIn: false,
    ...known,
    privacy: { ...firstPrivacy, ...known.privacy },
  };
  state.accounts.set(account.id, account);
  return account;
}

/**
 * Compares exactly, so the contact must already have the form that contactIn gives it.
 */
export function findByContact(state: State, contact: Contact): Account | undefined {
  return [...state.accounts.values()].find((one) =>
    'phone' in contact ? one.phone === contact.phone : one.email === contact.email,
  );
}

export function findByUsername(state: State, username: string): Account | undefined {
  const wanted = username.replace(/^@/, '').toLowerCase();
  return [...state.accounts.values()].find((one) => one.username?.toLowerCase() === wanted);
}

/** Five wrong passwords lock the account for a while, even for the correct one. */
export function checkPassword(state: State, account: Account, password: unknown): void {
  const { clock, limits } = state;
  if (account.password === undefined) return;
  const locked = (account.lockedUntil - clock.now()) / 1000;
  if (locked > 0) refuse('two_step_locked');
  if (password === account.password) {
    // Only wrong passwords since the last correct one count towards the lock.
    account.wrongPasswords = 0;
    return;
  }
  account.wrongPasswords += 1;
  // With a limit of 5, the fifth wrong password already answers two_step_locked. The count
  // restarts at 0, so five new tries are open once the lock ends.
  if (account.wrongPasswords >= limits.passwordTries) {
    account.wrongPasswords = 0;
    account.lockedUntil = clock.now() + limits.passwordLockSeconds * 1000;
    refuse('two_step_locked');
  }
  refuse('wrong_password');
}

/** Sensitive requests need a fresh sign-in once a test has switched that on. */
export function checkFreshSignIn(account: Account): void {
  if (!account.wantsFreshSignIn) return;
  // Clearing the flag before refusing lets the repeated request pass.
  account.wantsFreshSignIn = false;
  refuse('reauth_required');
}

/**
 * Takes the account out of chats, sessions and lists first and out of `state.accounts` last, so
 * the earlier steps can still look it up.
 */
export function deleteAccount(state: State, account: Account): void {
  // Loops over a copy, because the steps inside can remove chats.
  for (const chat of [...state.chats.values()]) {
    if (!chat.members.has(account.id)) continue;
    if (chat.kind === 'direct') {
      // A direct chat goes as a whole, for the other person too.
      removeChat(state, chat);
      continue;
    }
    if (isSpace(chat)) {
      removeDeletedAccount(state, chat, account.id);
      continue;
    }
    // In other chats that are not spaces, the account's own messages are erased while it is still
    // a member. System messages stay.
    for (const message of chat.messages) {
      if (message.authorId === account.id && message.kind !== 'system') {
        eraseMessage(state, chat, message, account);
      }
    }
    removeMember(state, chat, account, account);
  }
  for (const session of [...state.sessions.values()]) {
    if (session.userId === account.id) endSession(state, session);
  }
  for (const [id, entry] of state.scheduled) {
    if (entry.userId !== account.id) continue;
    // Without this the timer could still fire for an entry that is gone.
    entry.cancelTimer?.();
    state.scheduled.delete(id);
  }
  for (const [id, invite] of state.invites) {
    if (invite.userId === account.id) state.invites.delete(id);
  }
  // Other accounts may still list this id as blocked.
  for (const other of state.accounts.values()) other.blocked.delete(account.id);
  if (account.avatar) state.pictures.delete(account.avatar);
  state.accounts.delete(account.id);
}
