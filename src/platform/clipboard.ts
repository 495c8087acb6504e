/*
 * Copies text, watches for changes and reads pictures through Expo's clipboard module. A refused
 * copy becomes a rejection, and a missing picture becomes null.
 */
import { addClipboardListener, getImageAsync, hasImageAsync, setStringAsync } from 'expo-clipboard';
import type { Clipboard } from './clipboard.types';

export const clipboard: Clipboard = {
  async copyText(text) {
    // The library ends a text at its first U+0000.
    const isCopied = await setStringAsync(text.replaceAll('\0', ''));
    if (!isCopied) throw new Error('the clipboard refused the text');
  },
  // The caller must run the returned function to end the subscription.
  onChange(listener) {
    const subscription = addClipboardListener(listener);
    return () => subscription.remove();
  },
  hasImage: () => hasImageAsync(),
  readImage: async (jpegQuality) =>
    (await getImageAsync({ format: 'jpeg', jpegQuality }))?.data ?? null,
};
