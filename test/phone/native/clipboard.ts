/** expo-clipboard. */
import { standIn } from '../harness/standIn';

export const clipboard = standIn({
  /** `image` is a `data:` address. */
  state: () => ({ text: '', image: null as string | null }),
  install: (_host, state) => ({
    expo: {
      ExpoClipboard: {
        hasImageAsync: async () => state.image !== null,
        // Without an image the result is null itself, not an object with empty data.
        getImageAsync: async () => state.image && { data: state.image },
        // Only the text is replaced; an image in the state stays there.
        async setStringAsync(text: string) {
          state.text = text;
          return true;
        },
      },
    },
  }),
});
