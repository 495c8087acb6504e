import {
  addClipboardListener,
  getImageAsync,
  getStringAsync,
  hasImageAsync,
  setStringAsync,
} from 'expo-clipboard';
import type { Clipboard } from './clipboard.types';

export const clipboard: Clipboard = {
  async copyText(text) {
    if (!(await setStringAsync(text))) throw new Error('the clipboard refused the text');
  },
  readText: () => getStringAsync(),
  onChange(listener) {
    const subscription = addClipboardListener(listener);
    return () => subscription.remove();
  },
  hasImage: () => hasImageAsync(),
  readImage: async (jpegQuality) =>
    (await getImageAsync({ format: 'jpeg', jpegQuality }))?.data ?? null,
};
