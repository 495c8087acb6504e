import type { Clipboard } from './clipboard.types';

export const clipboard: Clipboard = {
  copyText: async (text) => navigator.clipboard.writeText(text),
  readText: async () => navigator.clipboard.readText(),
};
