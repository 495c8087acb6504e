/**
 * The stored and sent formats must never change. The vectors come from an independent
 * implementation, and a change that breaks one of them breaks existing chats.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import type { SealedBody } from './Session';
import vectors from './vectors/formats.json';

// The native module can't load under Node, so Node's own crypto answers for it. Vitest hoists this
// call above the imports.
vi.mock('react-native-quick-crypto', () => import('node:crypto'));

const bytes = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'));
const pair = ({ priv, pub }: { priv: string; pub: string }) => ({
  priv: bytes(priv),
  pub: bytes(pub),
});
const { responder, signedPrekey, oneTimePrekey, agreement, starter } = vectors;
const own = { dh: pair(responder.dh), sig: pair(responder.sig) };
const spk = { id: signedPrekey.id, ...pair(signedPrekey), sig: bytes(signedPrekey.sig) };
const otp = { id: oneTimePrekey.id, ...pair(oneTimePrekey) };
const text = (data: Uint8Array) => new TextDecoder().decode(data);

/**
 * Imported on demand, because a static import would bind these modules to a platform file before
 * `beforeAll` has chosen one. The import of `SealedBody` above is a type and loads nothing.
 */
const load = async () => ({
  ...(await import('./x3dh')),
  ...(await import('./Session')),
  ...(await import('./sealedFile')),
  ...(await import('./safetyNumber')),
  ...(await import('./primitives')),
});

// Both platform files must meet the same vectors, which also shows that they agree with each
// other.
describe.each(['crypto.web.ts', 'crypto.ts'])('over %s', (file) => {
  let app: Awaited<ReturnType<typeof load>>;

  beforeAll(async () => {
    // Without the reset, the second round would get the cached modules of the first and test the
    // same platform file twice. `doMock` isn't hoisted and affects only later imports, so it must
    // precede `load`.
    vi.resetModules();
    vi.doMock('#/platform/crypto', () => vi.importActual(`../platform/${file}`));
    app = await load();
  });

  test('signed prekey', () => {
    const signed = app.spkMessage(spk.id, spk.pub);
    // Compares exact bytes, so signing has to be deterministic.
    expect(app.sign(own.sig.priv, signed)).toEqual(spk.sig);
    expect(app.verify(own.sig.pub, signed, spk.sig)).toBe(true);
    // The prekey's id is part of the signed message: the same key under the next id must not
    // verify.
    expect(app.verify(own.sig.pub, app.spkMessage(spk.id + 1, spk.pub), spk.sig)).toBe(false);
  });

  test('agreement, with and without a one-time prekey', () => {
    const pre = {
      ik: bytes(starter.dh.pub),
      ikSig: bytes(starter.sig.pub),
      ek: bytes(agreement.ek),
      spkId: spk.id,
    };
    const ad = bytes(agreement.ad);
    const sk = bytes(agreement.withOneTimePrekey);
    // The one-time prekey changes the expected `sk` but not `ad`, which is the same in both calls.
    expect(app.x3dhRespond(own, spk, otp, { ...pre, opkId: otp.id })).toEqual({ sk, ad });
    expect(app.x3dhRespond(own, spk, undefined, pre)).toEqual({ sk: bytes(agreement.without), ad });
  });

  test('first messages: root and message keys', () => {
    const [first, second] = vectors.firstMessages as { body: SealedBody; text: string }[];
    // `accept` already decrypts the first body. The second is opened with the ratchet state that
    // this left behind, so the order can't be swapped.
    const { session, plaintext } = app.Session.accept(own, spk, otp, first!.body);
    expect(text(plaintext)).toBe(first!.text);
    expect(text(session.decrypt(second!.body))).toBe(second!.text);
  });

  test('a stored session', () => {
    const { record, body } = vectors.stored;
    const stored = record as unknown as Parameters<typeof app.Session.fromJSON>[0];
    const session = app.Session.fromJSON(stored);
    // Compared before decrypting, which would advance the ratchet and clear `pre`. Comparing the
    // JSON text also pins the order of the fields.
    expect(JSON.stringify(session)).toBe(JSON.stringify(record));
    expect(text(session.decrypt(body as SealedBody))).toBe(vectors.stored.text);
  });

  test('file', () => {
    const { data, key, plain } = vectors.file;
    // Only opening is compared with a vector, since sealing makes a new key each time.
    expect(app.openFile(bytes(data), key)).toEqual(bytes(plain));
  });

  test('safety number, in whatever order accounts and devices come', () => {
    const [ani, budi] = vectors.safety.accounts.map(({ userId, devices }) => ({
      userId,
      devices: devices.map(({ identityDH, identitySig }) => ({
        identityDH: bytes(identityDH),
        identitySig: bytes(identitySig),
      })),
    }));
    expect(app.accountSafetyNumber(ani!, budi!)).toBe(vectors.safety.number);
    // `toReversed` copies, so the shared vectors keep their order for the other round. The call
    // below also swaps the two accounts, covering both orders at once.
    const turned = { ...budi!, devices: budi!.devices.toReversed() };
    expect(app.accountSafetyNumber(turned, ani!)).toBe(vectors.safety.number);
  });
});
