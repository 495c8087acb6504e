/** A person's card shared in a chat: a name with a phone number, an e-mail address or both. */

import { normalizeEmail, normalizePhone } from '#/model/people/contactInput';
import type { SharedContact } from '#/model/records';
import { cleanLine } from '#/model/text/cleanText';
import { bodyMarker, readBody, writeBody } from './markerBody';

export const CONTACT_MARKER = bodyMarker('qm-contact');

const MAX_NAME = 60;

/**
 * Encoding and decoding both pass through here, so a received body meets the same rules as one's
 * own input. The name must survive cleaning, and at least one of phone and e-mail must be valid.
 */
function cleanContact(name: unknown, phone: unknown, email: unknown): SharedContact | undefined {
  const shown = typeof name === 'string' ? cleanLine(name, MAX_NAME) : '';
  const number = typeof phone === 'string' ? normalizePhone(phone) : undefined;
  const address = typeof email === 'string' ? normalizeEmail(email) : undefined;
  if (!shown || !(number || address)) return undefined;
  // An invalid address beside a valid phone is dropped, key and all, and the card still counts.
  return { name: shown, ...(number && { phone: number }), ...(address && { email: address }) };
}

export function encodeContact(contact: SharedContact): string | undefined {
  const clean = cleanContact(contact.name, contact.phone, contact.email);
  return clean && writeBody(CONTACT_MARKER, clean);
}

/**
 * Gives undefined for a body that can't be read as a contact as well as for one whose fields fail
 * the rules.
 */
export function decodeContact(body: string): SharedContact | undefined {
  const record = readBody(CONTACT_MARKER, body);
  return record && cleanContact(record.name, record.phone, record.email);
}
