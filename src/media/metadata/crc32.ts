/** The checksum of PNG chunks. */

const POLYNOMIAL = 0xedb88320;

/**
 * Built at the first checksum, then reused.
 */
let table: Uint32Array | undefined;

function tableEntry(_: unknown, byte: number): number {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? POLYNOMIAL ^ (value >>> 1) : value >>> 1;
  return value;
}

export function crc32(bytes: Uint8Array): number {
  table ??= Uint32Array.from({ length: 256 }, tableEntry);
  let crc = -1;
  for (let i = 0; i < bytes.length; i++) crc = table[(crc ^ bytes[i]!) & 0xff]! ^ (crc >>> 8);
  // `>>> 0` makes the signed result unsigned, as `getUint32` reads it; empty input gives ~-1,
  // which is 0.
  return ~crc >>> 0;
}
