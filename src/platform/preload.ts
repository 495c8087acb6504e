/**
 * Imported before any other module of the app: gives the phone's engine what browsers have and the
 * app relies on. The phone reads its entries at once, so nothing has to be loaded.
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
