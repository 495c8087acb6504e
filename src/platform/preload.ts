/**
 * Polyfills for the phone's engine; imported before any other module of the app. Storage is read
 * synchronously on the phone, so there is nothing to preload.
 */
import { getRandomValues } from 'react-native-quick-crypto';
import { keepAbortReasons } from './abortReasons';

const existing = globalThis.crypto as Crypto | undefined;
if (typeof existing?.getRandomValues !== 'function') {
  globalThis.crypto = { ...existing, getRandomValues } as unknown as Crypto;
}
keepAbortReasons(AbortController);

if (!Array.prototype.toSorted) {
  Object.defineProperty(Array.prototype, 'toSorted', {
    configurable: true,
    writable: true,
    value: function toSorted<T>(this: T[], compare?: (a: T, b: T) => number) {
      return Array.from(this).sort(compare);
    },
  });
}

export async function preloadPlatform(_onOtherWindow?: () => void): Promise<void> {}
