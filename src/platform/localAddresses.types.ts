/**
 * Converts between bytes and addresses on this device: `file:` and `content:` on the phone, `blob:`
 * in the browser, `data:` in both. Shared code uses this in place of `Blob`, which on the phone can
 * be neither made from bytes nor read.
 */
export interface LocalAddresses {
  /** Rejects when nothing is at the address. */
  read(uri: string): Promise<Uint8Array>;
  /** An address that an image or a player can load. It writes nothing to disk. */
  create(bytes: Uint8Array, type: string): string;
  /** Frees the memory behind an address from `create`. */
  release(uri: string): void;
}
