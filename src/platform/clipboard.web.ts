/*
 * Copies text and reads pictures through the browser's asynchronous clipboard. Both picture
 * functions search with `findImage`, but only `hasImage` checks the permission first, so
 * `readImage` may bring up the prompt.
 */
import type { Clipboard } from './clipboard.types';

async function findImage(): Promise<Blob | null> {
  for (const item of await navigator.clipboard.read()) {
    // The first picture type of the first item that has one wins.
    const type = item.types.find((name) => name.startsWith('image/'));
    if (type) return item.getType(type);
  }
  return null;
}

async function hasImage(): Promise<boolean> {
  // Merely looking must not bring up the browser's permission prompt.
  const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName });
  return state === 'granted' && (await findImage()) !== null;
}

async function readImage(quality: number): Promise<string | null> {
  const blob = await findImage();
  if (!blob) return null;
  // Drawing the decoded picture on a canvas turns whatever format was found into JPEG, which has
  // no transparency.
  const bitmap = await createImageBitmap(blob);
  const { width, height } = bitmap;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas.toDataURL('image/jpeg', quality);
}

export const clipboard: Clipboard = {
  copyText: async (text) => navigator.clipboard.writeText(text),
  onChange(listener) {
    // A page that isn't served securely has no clipboard.
    navigator.clipboard?.addEventListener('clipboardchange', listener);
    return () => navigator.clipboard?.removeEventListener('clipboardchange', listener);
  },
  hasImage,
  readImage,
};
