/*
 * Runs the same checks on both implementations of the primitives, so that they stay
 * interchangeable. The plain import must resolve to the browser's file, while the phone's is
 * loaded by its full name over the mocked library. Known answers come as hex from the JSON
 * vectors, and further checks feed in damaged or short input.
 */
import { describe, expect, test, vi } from 'vitest';
import { crypto as browser } from './crypto';
import vectors from './vectors/primitives.json';

// The phone's library has Node's interface, so that the phone's own file runs here.
vi.mock('react-native-quick-crypto', () => import('node:crypto'));
const { crypto: phone } = await vi.importActual<typeof import('./crypto')>('./crypto.ts');

const bytes = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'));
const hex = (data: Uint8Array) => Buffer.from(data).toString('hex');

describe.each([
  ['browser', browser],
  ['phone', phone],
])('%s', (_place, crypto) => {
  // If both imports resolved to one file, every check would pass twice and the other file would go
  // untested.
  test('phone and browser use different implementations', () => expect(browser).not.toBe(phone));

  test.each(vectors.x25519)('x25519 of $private', (vector) => {
    const own = bytes(vector.private);
    expect(hex(crypto.x25519(own, bytes(vector.public)))).toBe(vector.shared);
    if (vector.ownPublic) expect(hex(crypto.x25519Public(own))).toBe(vector.ownPublic);
  });

  test('x25519 gives the all-zero secret for a key of small order, and refuses short keys', () => {
    const own = crypto.randomBytes(32);
    // The libraries' refusal must come out as 32 zero bytes, while a wrong length must still
    // throw.
    expect(crypto.x25519(own, new Uint8Array(32))).toEqual(new Uint8Array(32));
    expect(() => crypto.x25519(own, new Uint8Array(31))).toThrow();
    expect(() => crypto.x25519(new Uint8Array(31), own)).toThrow();
  });

  test.each(vectors.ed25519)('ed25519 of $seed', (vector) => {
    const [seed, message, key] = [vector.seed, vector.message, vector.public].map(bytes);
    const signature = crypto.ed25519Sign(seed!, message!);
    expect(hex(signature)).toBe(vector.signature);
    expect(hex(crypto.ed25519Public(seed!))).toBe(vector.public);
    expect(crypto.ed25519Verify(key!, message!, signature)).toBe(true);
    expect(crypto.ed25519Verify(key!, bytes('00'), signature)).toBe(false);
    // Malformed signatures and keys must give false like a wrong signature, not an exception.
    expect(crypto.ed25519Verify(key!, message!, signature.slice(1))).toBe(false);
    expect(crypto.ed25519Verify(key!.slice(1), message!, signature)).toBe(false);
  });

  test('digests and derived keys', () => {
    for (const { data, digest } of vectors.sha256) {
      expect(hex(crypto.sha256(bytes(data)))).toBe(digest);
    }
    for (const { key, data, mac } of vectors.hmac) {
      expect(hex(crypto.hmacSha256(bytes(key), bytes(data)))).toBe(mac);
    }
    for (const { input, salt, info, output } of vectors.hkdf) {
      // Two hex digits make a byte, so an output of 64 digits asks for 32 bytes.
      const derived = crypto.hkdfSha256(bytes(input), bytes(salt), bytes(info), output.length / 2);
      expect(hex(derived)).toBe(output);
    }
    for (const { password, salt, rounds, output } of vectors.pbkdf2) {
      const length = output.length / 2;
      const derived = crypto.pbkdf2Sha256(bytes(password), bytes(salt), rounds, length);
      expect(hex(derived)).toBe(output);
    }
  });

  test.each(vectors.aesGcm)('aes-gcm with the nonce $nonce', (vector) => {
    const [key, nonce, associated, plain] = [
      vector.key,
      vector.nonce,
      vector.associated,
      vector.plain,
    ].map(bytes) as [Uint8Array, Uint8Array, Uint8Array, Uint8Array];
    const sealed = crypto.aesGcmSeal(key, nonce, associated, plain);
    expect(hex(sealed)).toBe(vector.sealed);
    expect(crypto.aesGcmOpen(key, nonce, associated, sealed)).toEqual(plain);
    // Flips one bit in the last byte, which belongs to the appended tag. `with` copies, so
    // `sealed` stays intact for the checks below.
    const changed = sealed.with(-1, sealed.at(-1)! ^ 1);
    expect(() => crypto.aesGcmOpen(key, nonce, associated, changed)).toThrow();
    expect(() => crypto.aesGcmOpen(key, nonce, bytes('01'), sealed)).toThrow();
    // One byte less than the tag alone.
    expect(() => crypto.aesGcmOpen(key, nonce, associated, sealed.slice(0, 15))).toThrow();
  });

  test('more random bytes than one call to the source gives', () => {
    // The browser's source gives at most 65,536 bytes a call, so a second call must fill the last
    // 4,464.
    const drawn = crypto.randomBytes(70_000);
    expect(drawn).toHaveLength(70_000);
    // The last 1000 bytes lie in that second block. Left unfilled they would hold one distinct
    // value; random ones hold about 250.
    expect(new Set(drawn.slice(-1000)).size).toBeGreaterThan(100);
  });
});
