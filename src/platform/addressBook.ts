/** The phone's contacts. The package loads on first use. */
import type { AddressBook } from './addressBook.types';
import { permissionRequest } from './permissionRequest';

/**
 * Repeated calls share one loaded module, so each method can simply call this.
 */
const load = () => import('expo-contacts');

export const addressBook: AddressBook | null = {
  async pick() {
    const contact = await (await load()).Contact.presentPicker();
    // The picker was closed without a choice.
    if (!contact) return null;
    return {
      // The details are read only when the caller asks, not at the moment of picking.
      read: async () => ({
        name: (await contact.getFullName()) ?? '',
        phones: (await contact.getPhones()).flatMap(({ number }) => number || []),
        emails: (await contact.getEmails()).flatMap(({ address }) => address || []),
      }),
    };
  },
  async askPermission() {
    const { requestPermissionsAsync } = await load();
    return (await permissionRequest(requestPermissionsAsync)).granted;
  },
  async readNumbers(page) {
    const { Contact, ContactField } = await load();
    const contacts = await Contact.getAllDetails([ContactField.PHONES], page);
    // A contact without numbers gives an empty list and isn't dropped, so the result has as many
    // entries as the page had contacts.
    return contacts.map(({ phones }) => (phones ?? []).flatMap(({ number }) => number || []));
  },
  showNewContactForm: async (contact) => (await load()).Contact.presentCreateForm(contact),
};
