/** Signing in: a code to a phone or an e-mail address, then the two-step password if there is one. */

import { secret } from '../core/ids';
import { optionalText, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type OpenCall, openRoute, route } from '../core/routes';
import { checkPassword, createAccount, findByContact } from './accounts';
import { codeChannels, contactIn, sendCode, takeCode } from './contacts';
import { endSession, refresh, signIn } from './sessions';

/**
 * Signs a user in over two or three requests. A code goes out, verify redeems it, and an account
 * with a password then gets a ticket instead of a session, which twoStep exchanges for one.
 * Tickets wait in `state.twoStepTickets` and last 600 seconds.
 */
const ticketSeconds = 600;

export const authRoutes = [
  openRoute('GET /v1/auth/channels', () => codeChannels),
  openRoute('POST /v1/auth/otp', ({ state, body }) =>
    sendCode(state, 'sign-in:', contactIn(body), optionalText(body, 'channel')),
  ),
  openRoute('POST /v1/auth/verify', verify),
  openRoute('POST /v1/auth/two-step', twoStep),
  openRoute('POST /v1/auth/refresh', ({ state, body }) =>
    refresh(state, text(body, 'refreshToken')),
  ),
  route('POST /v1/auth/logout', ({ state, session }) => {
    endSession(state, session);
    return undefined;
  }),
];

function verify({ state, body }: OpenCall) {
  const contact = contactIn(body);
  takeCode(state, 'sign-in:', contact, text(body, 'code', 20));
  // The first sign-in with an unknown contact creates its account.
  const account = findByContact(state, contact) ?? createAccount(state, contact);
  const label = optionalText(body, 'device', 200) ?? '';
  if (account.password === undefined) return signIn(state, account, label);
  const ticket = secret();
  const expiresAt = state.clock.now() + ticketSeconds * 1000;
  // The ticket carries the device label, since twoStep reads only the ticket and the password from
  // its body.
  state.twoStepTickets.set(ticket, { userId: account.id, label, expiresAt });
  return { twoStep: true, ticket };
}

function twoStep({ state, body }: OpenCall) {
  const sent = text(body, 'ticket');
  const ticket = state.twoStepTickets.get(sent);
  const account = state.accounts.get(ticket?.userId ?? '');
  // The account may have been deleted while the ticket was open.
  if (!ticket || !account || ticket.expiresAt <= state.clock.now()) return refuse('ticket_expired');
  checkPassword(state, account, text(body, 'password'));
  // Deleted only after the correct password, so a typing mistake can be retried with the same
  // ticket, while a successful one works once.
  state.twoStepTickets.delete(sent);
  return signIn(state, account, ticket.label);
}
