/** expo-secure-store. */
import { standIn } from '../harness/standIn';

export const secureStore = standIn({
  state: () => new Map<string, string>(),
  install: (_host, secrets) => ({
    expo: {
      ExpoSecureStore: {
        // A map gives undefined for an unknown name; the app gets null instead.
        getValueWithKeySync: (name: string) => secrets.get(name) ?? null,
        getValueWithKeyAsync: async (name: string) => secrets.get(name) ?? null,
        // The value comes before the name here, the reverse of the order that `Map.set` takes.
        setValueWithKeyAsync: async (value: string, name: string) => void secrets.set(name, value),
        deleteValueWithKeyAsync: async (name: string) => void secrets.delete(name),
      },
    },
  }),
});
