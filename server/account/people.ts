/** Finding, blocking and reporting people, and the operator's announcements. */

import { personView } from '../chats/views';
import { notify } from '../core/events';
import { texts } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, type OpenCall, route } from '../core/routes';
import type { Account } from '../types';
import { findByContact, findByUsername } from './accounts';

const dayMs = 86_400_000;

export const peopleRoutes = [
  route('GET /v1/users/lookup', (call) => {
    // A person who hides from discovery gives the same answer as one who doesn't exist.
    const found = lookUp(call);
    return found ? personView(found) : refuse('not_found');
  }),
  route('POST /v1/users/match', ({ state, me, body }) => {
    const phones = new Set(texts(body, 'phones', state.limits.matchPhones));
    // Comparing with me works by object identity, because both come from the same stored accounts.
    // Accounts without a phone are skipped.
    const users = [...state.accounts.values()].filter(
      (one) => one !== me && one.phone && phones.has(one.phone) && one.privacy.find !== 'nobody',
    );
    return { users: users.map(personView) };
  }),
  route('GET /v1/me/blocks', ({ state, me }) => ({
    blocked: [...me.blocked].map((id) => ({ id, name: state.accounts.get(id)?.name ?? '' })),
  })),
  route('PUT /v1/me/blocks/:user', (call) => {
    const other = call.state.accounts.get(call.ids.user ?? '');
    if (!other) return refuse('not_found');
    // The code below relies on refuse not returning, otherwise people could block themselves.
    if (other === call.me) refuse('invalid_request');
    // Blocking somebody twice leaves one entry, but still notifies again.
    call.me.blocked.add(other.id);
    return notifySharedChats(call, other.id);
  }),
  route('DELETE /v1/me/blocks/:user', (call) => {
    // Nothing is looked up here, so lifting a block that isn't there succeeds, and a block on an
    // account that is gone can still be lifted.
    call.me.blocked.delete(call.ids.user ?? '');
    return notifySharedChats(call, call.ids.user ?? '');
  }),
  route('POST /v1/reports', ({ state, me, body }) => {
    const now = state.clock.now();
    // A sliding window, not a calendar day: a report made at 10:00 counts until just before 10:00
    // the next day.
    const today = state.reports.filter((one) => one.userId === me.id && now - one.at < dayMs);
    if (today.length >= state.limits.reportsPerDay) refuse('too_many_reports');
    state.reports.push({ userId: me.id, at: now, body });
    return undefined;
  }),
  route('GET /v1/announcements', ({ state }) => ({ announcements: state.announcements })),
];

/** A person who has turned off discovery can only be found by username. */
function lookUp({ state, query }: OpenCall): Account | undefined {
  // A username in the query settles the search, even an empty one, which finds nobody. It returns
  // before the privacy check at the end, which covers email and phone only.
  const username = query.get('username');
  if (username !== null) return username ? findByUsername(state, username) : undefined;
  const email = query.get('email')?.trim().toLowerCase();
  // Strips the usual separators. A plus sign that was not encoded in the query arrives as a space,
  // so " 62 811-999" becomes "62811999" here and "+62811999" in the search below.
  const phone = query.get('phone')?.replace(/[\s().-]/g, '');
  const found = email
    ? findByContact(state, { email })
    : phone && findByContact(state, { phone: phone.replace(/^(?!\+)/, '+') });
  return found && found.privacy.find !== 'nobody' ? found : undefined;
}

/** Only the blocking user's devices are notified of a block. */
function notifySharedChats({ state, me }: Call, other: string): undefined {
  // Chats that only one of the two belongs to are left alone.
  for (const chat of state.chats.values()) {
    if (!chat.members.has(me.id) || !chat.members.has(other)) continue;
    notify(state, [me.id], { name: 'conv', data: { c: chat.id } });
  }
}
