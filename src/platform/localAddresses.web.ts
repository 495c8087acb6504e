/** Local addresses in the browser are object URLs. */
import type { LocalAddresses } from './localAddresses.types';

export const localAddresses: LocalAddresses = {
  read: async (uri) => new Uint8Array(await (await fetch(uri)).arrayBuffer()),
  create: (bytes, type) => URL.createObjectURL(new Blob([bytes as BlobPart], { type })),
  release: (uri) => URL.revokeObjectURL(uri),
};
