/**
 * One canonical form for each phone number, e-mail address and handle, whatever way it was typed.
 * Sign-in, contact cards and people search compare these forms, so all of them come through here.
 */
export interface ContactId {
  kind: 'phone' | 'email';
  value: string;
}

const HOME_COUNTRY = '62';
const INVISIBLE = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;
const ARABIC_DIGITS = /[\u0660-\u0669\u06f0-\u06f9]/g;
const PHONE_CHARACTERS = /^[\d\s\-\u2010-\u2015()./]*$/;
const HANDLE = /^@[a-z][a-z0-9_]{4,31}$/i;
const LOCAL_PART = /^[a-z0-9.!#$%&'*+/=?^_`{|}~-]{1,64}$/;
const LABEL = /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/;
const AT = /[@\uff20]/;

export function normalizePhone(text: string, country = HOME_COUNTRY): string | undefined {
  const plain = text
    .normalize('NFKC')
    .replace(INVISIBLE, '')
    .replace(ARABIC_DIGITS, (digit) => String(digit.charCodeAt(0) & 15))
    .replace(/\(\s*0\s*\)/g, '')
    .trim();
  const hasPlus = plain.startsWith('+');
  const written = hasPlus ? plain.slice(1) : plain;
  if (!PHONE_CHARACTERS.test(written)) return undefined;
  let digits = written.replace(/\D/g, '');
  if (!hasPlus) digits = international(digits, country);
  // People also type the trunk zero after the country code.
  if (country === HOME_COUNTRY && digits.startsWith('620')) digits = `62${digits.slice(3)}`;
  return /^[1-9]\d{7,14}$/.test(digits) ? `+${digits}` : undefined;
}

function international(digits: string, country: string): string {
  if (digits.startsWith('00')) return digits.slice(2);
  if (digits.startsWith('0')) return country + digits.slice(1);
  const isComplete = digits.startsWith(country) && digits.length >= country.length + 8;
  return isComplete ? digits : country + digits;
}

export function normalizeEmail(text: string): string | undefined {
  const address = text.normalize('NFKC').replace(INVISIBLE, '').trim().toLowerCase();
  if (address.length < 6 || address.length > 254) return undefined;
  const [local, domain, ...more] = address.split('@');
  if (!local || !domain || more.length > 0) return undefined;
  if (!LOCAL_PART.test(local) || /^\.|\.$|\.\./.test(local)) return undefined;
  const labels = domain.split('.');
  const isDomain =
    labels.length > 1 && labels.every((label) => LABEL.test(label)) && labels.at(-1)!.length > 1;
  return isDomain ? address : undefined;
}

/** What a person can be looked up by: a handle, an e-mail address or a phone number. */
export function parseLookup(text: string): string | undefined {
  const typed = text.trim().replace(/^\uff20/, '@');
  if (HANDLE.test(typed)) return typed;
  return parseContact(text)?.value;
}

export function parseContact(text: string, country = HOME_COUNTRY): ContactId | undefined {
  const kind = AT.test(text) ? 'email' : 'phone';
  const value = kind === 'email' ? normalizeEmail(text) : normalizePhone(text, country);
  return value === undefined ? undefined : { kind, value };
}

export function formatPhone(phone: string): string {
  const groups = /^\+62(\d{3})(\d{4})(\d{1,6})$/.exec(phone);
  return groups ? `+62 ${groups.slice(1).join(' ')}` : phone;
}
