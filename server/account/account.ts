/** The user's own account: profile, contacts, two-step password, signed-in devices, privacy. */

import { changeChoices } from '../chats/choices';
import { accountView, iso } from '../chats/views';
import { notifyProfileChange } from '../core/events';
import { codePoints, collapseSpaces, optionalText, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Account, Privacy } from '../types';
import {
  checkFreshSignIn,
  checkPassword,
  deleteAccount,
  findByContact,
  findByUsername,
} from './accounts';
import { contactIn, sendCode, takeCode } from './contacts';
import { endSession } from './sessions';

/**
 * Runs the caller's requests about their own account, changing `me` in place. Sensitive handlers
 * call checkFreshSignIn before checkPassword, so a request turned away for a fresh sign-in is not
 * counted as a wrong password. Linking a contact takes two requests: askForLink sends a code and
 * link redeems it, tied together by a purpose that holds the account id.
 */
export const accountRoutes = [
  route('GET /v1/me', ({ me }) => accountView(me)),
  route('PATCH /v1/me', changeProfile),
  route('DELETE /v1/me', ({ state, me, body }) => {
    checkFreshSignIn(me);
    // An account without a two-step password passes here whatever the body holds.
    checkPassword(state, me, body.password);
    deleteAccount(state, me);
    return undefined;
  }),
  route('PUT /v1/me/two-step', ({ me, body }) => {
    checkFreshSignIn(me);
    const password = text(body, 'password');
    // `length` counts UTF-16 units, so an emoji can count as two.
    if (password.length < 8 || password.length > 64) refuse('invalid_password');
    me.password = password;
    return accountView(me);
  }),
  route('DELETE /v1/me/two-step', ({ state, me, body }) => {
    checkFreshSignIn(me);
    checkPassword(state, me, body.password);
    // verify tests for undefined, so the next sign-in skips the ticket step.
    me.password = undefined;
    return accountView(me);
  }),
  route('POST /v1/me/identity/otp', askForLink),
  route('POST /v1/me/identity/verify', link),
  route('DELETE /v1/me/identity/phone', (call) => unlink(call, 'phone', 'email')),
  route('DELETE /v1/me/identity/email', (call) => unlink(call, 'email', 'phone')),
  route('GET /v1/sessions', listSessions),
  route('DELETE /v1/sessions/:session', ({ state, me, ids }) => {
    const session = state.sessions.get(ids.session ?? '');
    // Somebody else's session gets the same answer as a missing one, so the reply does not reveal
    // that the id exists.
    if (!session || session.userId !== me.id) return refuse('not_found');
    endSession(state, session);
    return undefined;
  }),
  route('POST /v1/sessions/revoke-others', ({ state, me, session }) => {
    // Sessions with a bot token stay, so signing out other devices does not stop the user's
    // programs.
    const others = [...state.sessions.values()].filter(
      (one) => one.userId === me.id && one !== session && !one.botToken,
    );
    for (const other of others) endSession(state, other);
    return { revoked: others.length };
  }),
  route('GET /v1/me/privacy', ({ me }) => me.privacy),
  route('PUT /v1/me/privacy', changePrivacy),
];

function changeProfile({ state, me, body }: Call) {
  // Fields collect here and reach the account together, so a refused bio leaves a valid new name
  // unapplied too. A key that is present but undefined clears its field.
  const change: Partial<Account> = {};
  if (body.name !== undefined) {
    change.name = collapseSpaces(text(body, 'name'));
    const length = codePoints(change.name);
    if (length === 0 || length > 64) refuse('invalid_request', { message: 'name: 1 to 64 signs' });
  }
  if (body.username !== undefined) {
    const username = text(body, 'username').trim().replace(/^@/, '');
    if (username && !/^[A-Za-z][A-Za-z0-9_]{4,31}$/.test(username)) refuse('invalid_username');
    const holder = username && findByUsername(state, username);
    // Finding oneself is fine, since the lookup ignores case and the user may change only the
    // capitals.
    if (holder && holder !== me) refuse('username_taken');
    change.username = username || undefined;
  }
  if (body.bio !== undefined) change.bio = text(body, 'bio', 1000).trim() || undefined;
  Object.assign(me, change);
  notifyProfileChange(state, me);
  return accountView(me);
}

function askForLink({ state, me, body }: Call) {
  checkFreshSignIn(me);
  const contact = contactIn(body);
  const holder = findByContact(state, contact);
  if (holder === me) refuse('identity_have');
  if (holder) refuse('identity_taken');
  // The account id in the purpose keeps this code from working for a sign-in or for another
  // account.
  return sendCode(state, `${me.id}:`, contact, optionalText(body, 'channel'));
}

function link({ state, me, body }: Call) {
  const contact = contactIn(body);
  takeCode(state, `${me.id}:`, contact, text(body, 'code', 20));
  // Looks again because a sign-in with this contact may have created an account since the code was
  // sent. The code is already used up by then.
  if (findByContact(state, contact)) refuse('identity_taken');
  // A contact has one key, so linking a phone leaves the e-mail address as it is.
  Object.assign(me, contact);
  return contact;
}

function unlink({ me }: Call, kind: 'phone' | 'email', other: 'phone' | 'email') {
  checkFreshSignIn(me);
  // Sign-in finds accounts by contact, so the last one has to stay.
  if (!me[other]) refuse('identity_last');
  me[kind] = undefined;
  return accountView(me);
}

function listSessions({ state, me, session }: Call) {
  const sessions = [...state.sessions.values()]
    .filter((one) => one.userId === me.id && !one.botToken)
    .sort((a, b) => b.lastActive - a.lastActive)
    .map(({ id, label, lastActive }) => {
      return { id, device: label, current: id === session.id, lastActive: iso(lastActive) };
    });
  return { sessions };
}

/**
 * The mapped type makes a new privacy field a type error until its values are listed here.
 */
const privacyValues: { [K in keyof Privacy]: readonly Privacy[K][] | 'seconds' } = {
  presence: ['contacts', 'nobody'],
  calls: ['contacts', 'nobody'],
  photo: ['contacts', 'nobody'],
  readReceipts: [true, false],
  find: ['everyone', 'nobody'],
  storage: ['device', 'server'],
  retention: 'seconds',
};

/** The account's default storage and retention apply to every chat without its own setting. */
function changePrivacy({ state, me, body }: Call) {
  // Settings missing from the body keep their present value.
  const next = { ...me.privacy, ...body } as Privacy;
  for (const [name, allowed] of Object.entries(privacyValues)) {
    const value = next[name as keyof Privacy];
    const fits =
      allowed === 'seconds'
        ? Number.isSafeInteger(value) && Number(value) >= 0
        : (allowed as readonly unknown[]).includes(value);
    if (!fits) refuse('invalid_request', { message: `${name} has no such value` });
  }
  const chats = [...state.chats.values()].filter((chat) => chat.members.has(me.id));
  const before = me.privacy;
  for (const chat of chats) {
    // Each chat has to start from the old settings, because the callback for the previous chat has
    // already put the new ones in place.
    me.privacy = before;
    changeChoices(state, chat, me, () => {
      me.privacy = next;
    });
  }
  // Covers an account without chats, for which the loop sets nothing.
  me.privacy = next;
  notifyProfileChange(state, me);
  return undefined;
}
