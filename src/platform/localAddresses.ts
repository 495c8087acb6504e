/** Local addresses on the phone: files are read by the system, and bytes become `data:` addresses. */
import { File } from 'expo-file-system';
import { base64 } from './base64';
import type { LocalAddresses } from './localAddresses.types';

const DATA_PREFIX = /^data:[^,]*;base64,/;

export const localAddresses: LocalAddresses = {
  async read(uri) {
    const prefix = DATA_PREFIX.exec(uri)?.[0];
    return prefix ? base64.decode(uri.slice(prefix.length)) : new File(uri).bytes();
  },
  create: (bytes, type) => `data:${type};base64,${base64.encode(bytes)}`,
  // The address is the data, so the garbage collector frees it.
  release() {},
};
