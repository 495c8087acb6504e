/** expo-clipboard. */
import { standIn } from '../harness/standIn';

export const clipboard = standIn({
  state: () => ({ text: '' }),
  install: (_host, state) => ({
    expo: {
      ExpoClipboard: {
        getStringAsync: async () => state.text,
        async setStringAsync(text: string) {
          state.text = text;
          return true;
        },
      },
    },
  }),
});
