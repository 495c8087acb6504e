/** Reading numbers from the phone's address book, picking one person from it, and adding one. */
import { normalizePhone, parseLookup } from '#/model/people/contactInput';
import { readPickedContact } from '#/model/people/readPickedContact';
import { addressBook } from '#/platform/addressBook';
import type { AddressBook, NewContact } from '#/platform/addressBook.types';

export type PickError = 'none' | 'denied' | 'failed';

const PAGE = 500;

/** False in a browser, where every action that needs the address book is hidden. */
export const hasAddressBook = addressBook !== null;

/** Every usable number once, normalised, in the order of the address book. */
export async function readPhoneNumbers(book: Pick<AddressBook, 'readNumbers'>): Promise<string[]> {
  const numbers = new Set<string>();
  for (let offset = 0; ; offset += PAGE) {
    const contacts = await book.readNumbers({ offset, limit: PAGE });
    for (const written of contacts.flat()) {
      const number = normalizePhone(written);
      if (number) numbers.add(number);
    }
    if (contacts.length < PAGE) return [...numbers];
  }
}

/** The first number or e-mail address that can be looked up, as written. Undefined if cancelled. */
export async function pickPhoneContact(): Promise<
  { text: string } | { error: PickError } | undefined
> {
  try {
    const picked = await addressBook?.pick();
    if (!picked) return undefined;
    const details = await readPickedContact(picked);
    if (details === 'denied') return { error: 'denied' };
    const text = [...details.phones, ...details.emails].find((one) => parseLookup(one));
    return text ? { text } : { error: 'none' };
  } catch {
    return { error: 'failed' };
  }
}

/** The address book has no field for a username. */
export const canSaveToPhone = (value: string | undefined): value is string =>
  hasAddressBook && value !== undefined && !value.startsWith('@');

/** Opens the system's new-contact form. False if it could not be shown or nothing was saved. */
export async function saveToPhoneContacts(name: string, text: string): Promise<boolean> {
  const value = parseLookup(text);
  if (!addressBook || !canSaveToPhone(value)) return false;
  return addressBook.showNewContactForm(newContact(name, value)).catch(() => false);
}

function newContact(name: string, value: string): NewContact {
  const [first, ...others] = name.trim().split(/\s+/);
  return {
    givenName: first || value,
    ...(others.length > 0 && { familyName: others.join(' ') }),
    ...(value.includes('@')
      ? { emails: [{ label: 'other', address: value }] }
      : { phones: [{ label: 'mobile', number: value }] }),
  };
}
