/** expo-contacts. */
import { expoPermission, SharedObject, standIn } from '../harness/standIn';

interface Person {
  name: string;
  phones?: string[];
  emails?: string[];
}

export const contacts = standIn({
  /** Whom the user picks in the system's picker; null cancels it. */
  state: () => ({ picked: null as Person | null }),
  install(_host, state) {
    class Contact extends SharedObject {
      constructor(private readonly person: Person) {
        super();
      }
      static async presentPicker() {
        return state.picked && new Contact(state.picked);
      }
      async getFullName() {
        return this.person.name;
      }
      async getPhones() {
        return (this.person.phones ?? []).map((number) => ({ number }));
      }
      async getEmails() {
        return (this.person.emails ?? []).map((address) => ({ address }));
      }
    }
    const granted = async () => expoPermission('granted');
    return {
      expo: {
        ExpoContacts: {},
        ExpoContactsNext: {
          Contact,
          getPermissionsAsync: granted,
          requestPermissionsAsync: granted,
        },
      },
    };
  },
});
