/** Normalises phone numbers and e-mail addresses, and issues the sign-in codes for them. */

import { type Body, optionalText, text } from '../core/input';
import { refuse } from '../core/refusal';
import type { State } from '../types';
import type { Contact } from './accounts';

export function contactIn(body: Body): Contact {
  const email = optionalText(body, 'email', 320);
  if (email !== undefined) {
    const clean = email.trim().toLowerCase();
    return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(clean) ? { email: clean } : refuse('invalid_email');
  }
  const phone = text(body, 'phone', 40).replace(/[\s().-]/g, '');
  return /^\+[1-9]\d{6,14}$/.test(phone) ? { phone } : refuse('invalid_phone');
}

const addressOf = (contact: Contact) => Object.values(contact)[0] as string;

/** The ways to send a code, in the order offered. */
export const codeChannels = { phone: ['sms'], email: ['email'] };

export function sendCode(state: State, purpose: string, contact: Contact, channel?: string) {
  const offered = 'phone' in contact ? codeChannels.phone : codeChannels.email;
  if (channel !== undefined && !offered.includes(channel)) refuse('channel_unavailable');
  const expiresAt = state.clock.now() + state.limits.codeSeconds * 1000;
  const sent = { code: state.code, expiresAt, wrongTries: 0 };
  state.codes.set(purpose + addressOf(contact), sent);
  return { retryAfter: state.limits.codeRetrySeconds };
}

/** A code works once. It expires after five minutes or a few wrong attempts. */
export function takeCode(state: State, purpose: string, contact: Contact, code: string): void {
  const key = purpose + addressOf(contact);
  const sent = state.codes.get(key);
  if (!sent || sent.expiresAt <= state.clock.now()) refuse('invalid_code');
  if (sent.wrongTries >= state.limits.codeTries) {
    refuse('rate_limited', { retryAfter: state.limits.codeRetrySeconds });
  }
  if (sent.code !== code.trim()) {
    sent.wrongTries += 1;
    refuse('invalid_code');
  }
  state.codes.delete(key);
}
