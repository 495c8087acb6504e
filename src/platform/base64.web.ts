/** Base64 in the browser, on `btoa` and `atob`. */
import type { Base64 } from './base64.types';

/** More arguments than this in one call overflow the stack. */
const CHARS_AT_ONCE = 4096;

export const base64: Base64 = {
  encode(bytes) {
    let binary = '';
    for (let at = 0; at < bytes.length; at += CHARS_AT_ONCE) {
      binary += String.fromCharCode(...bytes.subarray(at, at + CHARS_AT_ONCE));
    }
    return btoa(binary);
  },
  decode(text) {
    const binary = atob(text);
    const bytes = new Uint8Array(binary.length);
    for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
    return bytes;
  },
};
