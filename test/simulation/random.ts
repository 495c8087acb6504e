/** Seeded random numbers, so that a test run can be repeated. */
import { vi } from 'vitest';

/** Returns numbers from 0 up to but not including 1, like `Math.random`. */
export type Random = () => number;

/** Mulberry32: small, and the same on every machine. */
export function seeded(seed: number): Random {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** FNV-1a. */
export function hashOf(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return hash >>> 0;
}

export const pick = <T>(random: Random, list: readonly T[]): T =>
  list[Math.floor(random() * list.length)]!;

/** Seeds the source of all ids and keys, on the clients and on the server. Returns the undo. */
export function seedSecureRandom(seed: number): () => void {
  const random = seeded(seed);
  const spy = vi.spyOn(globalThis.crypto, 'getRandomValues').mockImplementation((target) => {
    const { buffer, byteOffset, byteLength } = target as ArrayBufferView;
    const bytes = new Uint8Array(buffer, byteOffset, byteLength);
    for (let at = 0; at < bytes.length; at++) bytes[at] = random() * 256;
    return target;
  });
  return () => spy.mockRestore();
}
