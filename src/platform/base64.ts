/** Base64 on the phone, in native code: a JavaScript loop blocks the thread for 200 ms per MB. */
import { fromByteArray, toByteArray } from 'react-native-quick-base64';
import type { Base64 } from './base64.types';

export const base64: Base64 = {
  encode: (bytes) => fromByteArray(bytes),
  // Line breaks are skipped, as in the browser.
  decode: (text) => toByteArray(text, true),
};
