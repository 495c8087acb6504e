/*
 * Stands in for the phone's contacts with null, so callers must test it before use.
 */
import type { AddressBook } from './addressBook.types';

export const addressBook: AddressBook | null = null;
