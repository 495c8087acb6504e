/** Reads one ZIP entry under a size cap, so that a small archive can never fill the memory. */
import { Z_NO_FLUSH, Z_OK, Z_STREAM_END, ZStream, zlibInflate, zlibInflateInit2 } from 'pako';
import { u16le, u32le } from '#/preview/readers/byteFields';
import type { ZipEntry } from './zipList';

export interface CappedBytes {
  bytes: Uint8Array;
  /** The data holds more than the cap, and `bytes` is only its beginning. */
  cut: boolean;
}

const LOCAL_SIGNATURE = 0x04034b50;
const LOCAL_SIZE = 30;
/** With the name and the extra field that follow it. */
export const MAX_LOCAL_HEADER = LOCAL_SIZE + 2 * 0xffff;
const STORED = 0;
const DEFLATED = 8;
/** A negative window size tells zlib that the stream has no wrapper. */
const RAW_WINDOW_BITS = -15;

/** Null for an entry that is encrypted, damaged or packed with another method. */
export function zipRead(bytes: Uint8Array, entry: ZipEntry, cap: number): CappedBytes | null {
  const { offset, packed } = entry;
  if (entry.locked || u32le(bytes, offset) !== LOCAL_SIGNATURE) return null;
  const start = offset + LOCAL_SIZE + u16le(bytes, offset + 26) + u16le(bytes, offset + 28);
  if (start + packed > bytes.length) return null;
  const data = bytes.subarray(start, start + packed);
  if (entry.method === STORED) return { bytes: data.subarray(0, cap), cut: packed > cap };
  return entry.method === DEFLATED ? inflate(data, cap) : null;
}

/** Uses pako's zlib interface, because its `Inflate` class can't be stopped in mid-stream. */
export function inflate(data: Uint8Array, cap: number): CappedBytes | null {
  // One extra byte tells a stream that ends exactly at the cap from one that goes on.
  const limit = cap + 1;
  const stream = new ZStream();
  zlibInflateInit2(stream, RAW_WINDOW_BITS);
  stream.input = data;
  stream.avail_in = data.length;
  stream.output = new Uint8Array(Math.min(limit, Math.max(1024, 4 * data.length)));
  for (;;) {
    const { output } = stream;
    stream.avail_out = output.length - stream.next_out;
    const status = zlibInflate(stream, Z_NO_FLUSH);
    if (stream.next_out > cap) return { bytes: output.subarray(0, cap), cut: true };
    if (status === Z_STREAM_END) return { bytes: output.subarray(0, stream.next_out), cut: false };
    // Stopping with room left means that the input ended early.
    if (status !== Z_OK || stream.avail_out > 0) return null;
    stream.output = new Uint8Array(Math.min(limit, 2 * output.length));
    stream.output.set(output);
  }
}
