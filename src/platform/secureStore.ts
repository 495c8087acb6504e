/** Small secrets on the phone, encrypted with a key that never leaves the system's key store. */
import * as SecureStore from 'expo-secure-store';
import type { SecureOptions, SecureStore as Store } from './secureStore.types';

const accessOf = (options?: SecureOptions): SecureStore.SecureStoreOptions =>
  options?.onlyWhileUnlocked
    ? { keychainAccessible: SecureStore.WHEN_UNLOCKED_THIS_DEVICE_ONLY }
    : {};

export const secureStore: Store = {
  get: (name, options) => SecureStore.getItemAsync(name, accessOf(options)),
  set: (name, value, options) => SecureStore.setItemAsync(name, value, accessOf(options)),
  delete: (name, options) => SecureStore.deleteItemAsync(name, accessOf(options)),
  getSync: (name) => SecureStore.getItem(name),
};
