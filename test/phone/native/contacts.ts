/** expo-contacts. */
import { expoPermission, SharedObject, standIn } from '../harness/standIn';
import { otherApp } from './otherApp';
import { expoRequest } from './permissionQuestion';

interface Person {
  name: string;
  phones?: string[];
  emails?: string[];
}

export const contacts = standIn({
  state: () => ({
    /** Whom the user picks in the system's picker; null cancels it. */
    picked: null as Person | null,
    addressBook: [] as Person[],
    permission: 'granted' as 'granted' | 'denied',
    /** What the system's new-contact form was filled with. */
    forms: [] as object[],
  }),
  install(host, state) {
    const phonesOf = ({ phones = [] }: Person) => phones.map((number) => ({ number }));
    class Contact extends SharedObject {
      constructor(private readonly person: Person) {
        super();
      }
      static async presentPicker() {
        // `state.picked` is read inside the callback that `otherApp` gets, not when the picker is
        // requested. A null passes through as the result of a cancelled pick.
        return otherApp(host, () => state.picked && new Contact(state.picked));
      }
      /**
       * `_fields` is ignored: every entry has an id and phones. Offset 100 with limit 50 gives
       * entries 100 to 149, and an offset past the end gives an empty list, which tells the caller
       * to stop.
       */
      static async getAllDetails(_fields: string[], page: { offset: number; limit: number }) {
        if (state.permission !== 'granted') throw new Error('Missing READ_CONTACTS permission');
        const people = state.addressBook.slice(page.offset, page.offset + page.limit);
        // The name serves as the id, so entries in a test need different names to be told apart.
        return people.map((person) => ({ id: person.name, phones: phonesOf(person) }));
      }
      static async presentCreateForm(contact: object) {
        // The copy keeps the form as it was at this moment, even if the app changes its object
        // afterwards.
        state.forms.push(structuredClone(contact));
        return otherApp(host, () => true);
      }
      async getFullName() {
        return this.person.name;
      }
      async getPhones() {
        return phonesOf(this.person);
      }
      async getEmails() {
        return (this.person.emails ?? []).map((address) => ({ address }));
      }
    }
    return {
      expo: {
        // The package also loads its old module, which the app doesn't use.
        ExpoContacts: {},
        ExpoContactsNext: {
          Contact,
          // Reads the state on each call, so a test can change the permission midway.
          getPermissionsAsync: async () => expoPermission(state.permission),
          requestPermissionsAsync: expoRequest(host, () => state.permission),
        },
      },
    };
  },
});
