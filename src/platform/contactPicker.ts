/** The phone's contact picker. The package loads on first use. */
import type { ContactPicker } from './contactPicker.types';

/**
 * Later calls get the same loaded module.
 */
const load = () => import('expo-contacts');

export const contactPicker: ContactPicker | null = {
  async pick() {
    const contact = await (await load()).Contact.presentPicker();
    if (!contact) return null;
    return {
      // Picking and reading are separate steps, so that the caller can ask for the permission in
      // between. Numbers and addresses that are missing or empty are dropped from the lists.
      read: async () => ({
        name: (await contact.getFullName()) ?? '',
        phones: (await contact.getPhones()).flatMap(({ number }) => number || []),
        emails: (await contact.getEmails()).flatMap(({ address }) => address || []),
      }),
    };
  },
  askPermission: async () => (await (await load()).requestPermissionsAsync()).granted,
};
