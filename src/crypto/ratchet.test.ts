/*
 * Tests the ratchet by letting two in-memory states, an initiator and a responder, exchange
 * messages. Sending and reading change the state they are given, so the order of calls is the
 * scenario, and a message that is sent but never read counts as lost. The cases cover late
 * delivery and restarts, damaged messages, the limits on skipped keys, and the work that a forged
 * header can cause.
 */
import { expect, test, vi } from 'vitest';
import { crypto } from '#/platform/crypto';
import { concatBytes, u32be, utf8 } from './bytes';
import { dhGenerate, randomBytes } from './primitives';
import {
  alreadyReceived,
  decrypt,
  deserializeRatchet,
  encrypt,
  initInitiator,
  initResponder,
  MAX_SKIP,
  MAX_STORED_SKIPPED,
  type RatchetState,
  serializeRatchet,
} from './ratchet';

function twoSides() {
  const [sk, ad, prekey] = [randomBytes(32), randomBytes(64), dhGenerate()];
  return { ani: initInitiator(sk, prekey.pub, ad), budi: initResponder(sk, prekey, ad) };
}

type Sent = ReturnType<typeof encrypt>;
const send = (state: RatchetState, text: string) => encrypt(state, utf8(text));
const read = (state: RatchetState, { header, ciphertext }: Sent) =>
  new TextDecoder().decode(decrypt(state, header, ciphertext));
/**
 * Goes through JSON text, as a stored state would. The result is a separate state, so the test
 * must continue with it and not with the one passed in.
 */
const restarted = (state: RatchetState) =>
  deserializeRatchet(JSON.parse(JSON.stringify(serializeRatchet(state))));

test('messages open in any order, through turns of the ratchet and restarts', () => {
  let { ani, budi } = twoSides();
  // The responder has no sending chain until it has read a first message.
  expect(() => send(budi, 'too early')).toThrow('cannot send before');
  const old = ['0', '1', '2'].map((text) => send(ani, text));
  expect(read(budi, old[2]!)).toBe('2');
  expect(budi.skipped.size).toBe(2);
  expect(read(ani, send(budi, 'reply'))).toBe('reply');

  // The reply has turned the ratchet, so these belong to a new chain while "0" and "1" are still
  // outstanding in the old one. Reading "4" first adds the key of "3" to those two.
  const next = ['3', '4'].map((text) => send(ani, text));
  budi = restarted(budi);
  ani = restarted(ani);
  expect(read(budi, next[1]!)).toBe('4');
  expect([old[1]!, next[0]!, old[0]!].map((sent) => read(budi, sent))).toEqual(['1', '3', '0']);
  expect(budi.skipped.size).toBe(0);
  expect(read(ani, send(budi, 'last'))).toBe('last');
});

test('a message that fails to decrypt leaves the state unchanged', () => {
  const { ani, budi } = twoSides();
  read(budi, send(ani, 'first'));
  // Never read, so opening "whole" has to skip a key. A failed attempt must not leave that key
  // behind.
  send(ani, 'lost');
  const sent = send(ani, 'whole');
  const before = serializeRatchet(budi);
  const flip = (bytes: Uint8Array, at: number) => bytes.with(at, bytes[at]! ^ 1);
  const broken: Sent[] = [
    ...Array.from({ length: 40 }, (_, at) => ({ ...sent, header: flip(sent.header, at) })),
    { ...sent, ciphertext: flip(sent.ciphertext, 0) },
    { ...sent, header: sent.header.slice(1) },
  ];
  for (const one of broken) expect(() => read(budi, one)).toThrow();
  expect(serializeRatchet(budi)).toEqual(before);

  expect(alreadyReceived(budi, sent.header)).toBe(false);
  expect(read(budi, sent)).toBe('whole');
  expect(alreadyReceived(budi, sent.header)).toBe(true);
  expect(() => read(budi, sent)).toThrow();
  expect(read(budi, send(ani, 'after'))).toBe('after');
});

test('a gap may be as long as the limit, and the oldest keys go first', () => {
  const { ani, budi } = twoSides();
  const sendMany = (count: number) => Array.from({ length: count }, () => send(ani, 'late'));
  const tooMany = sendMany(MAX_SKIP + 1);
  const beyond = send(ani, 'beyond');
  // Reading this would skip MAX_SKIP + 1 messages, one over the limit, and must store none of
  // their keys.
  expect(() => read(budi, beyond)).toThrow('too many skipped messages');
  expect(budi.skipped.size).toBe(0);

  read(budi, tooMany[MAX_SKIP]!);
  expect(budi.skipped.size).toBe(MAX_SKIP);
  // With "beyond", this makes another MAX_SKIP unread messages, so 2 × MAX_SKIP keys have been
  // skipped in all. The checks below need MAX_STORED_SKIPPED to be exactly that: one more skipped
  // key then evicts `tooMany[0]` but not `tooMany[1]`, even after a restart.
  sendMany(MAX_SKIP - 1);
  read(budi, send(ani, ''));
  expect(budi.skipped.size).toBe(MAX_STORED_SKIPPED);

  const stored = restarted(budi);
  sendMany(1);
  read(stored, send(ani, ''));
  expect(stored.skipped.size).toBe(MAX_STORED_SKIPPED);
  expect(() => read(stored, tooMany[0]!)).toThrow();
  expect(read(stored, tooMany[1]!)).toBe('late');
});

test('a forged message costs the derivation of one key, not of all that it claims to skip', () => {
  const { ani, budi } = twoSides();
  read(budi, send(ani, 'first'));
  read(ani, send(budi, 'reply'));
  // Sealed before the spy is installed, so the sender's own HMAC calls are not counted.
  const { ciphertext } = send(ani, 'second');
  const hmac = vi.spyOn(crypto, 'hmacSha256');
  // An unknown ratchet key with both counters at MAX_SKIP claims a gap in the old chain and
  // another in the new one.
  const forged = concatBytes(dhGenerate().pub, u32be(MAX_SKIP), u32be(MAX_SKIP));
  expect(() => read(budi, { header: forged, ciphertext })).toThrow();
  expect(hmac.mock.calls.length).toBeLessThanOrEqual(MAX_SKIP + 1);
  hmac.mockRestore();
});
