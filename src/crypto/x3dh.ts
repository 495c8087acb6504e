/**
 * Device keys and the X3DH key agreement, by which two devices derive a shared secret without being
 * online together. The initiator uses the peer's published keys, and the peer completes the
 * agreement from the first message. Both sides put the initiator's identity first.
 */
import { concatBytes, u32be } from './bytes';
import { AGREEMENT_LABEL, SIGNED_PREKEY_LABEL } from './labels';
import { dh, dhGenerate, type KeyPair, kdf, sigGenerate, sign, verify } from './primitives';

export interface DeviceIdentity {
  /** For agreements. */
  dh: KeyPair;
  /** Signs the signed prekeys. */
  sig: KeyPair;
}

export interface OneTimePrekey extends KeyPair {
  id: number;
}

export interface SignedPrekey extends KeyPair {
  id: number;
  sig: Uint8Array;
}

/** The published keys of another device, as bytes. */
export interface PeerBundle {
  identityDH: Uint8Array;
  identitySig: Uint8Array;
  signedPrekey: { id: number; pub: Uint8Array; sig: Uint8Array };
  oneTimePrekey?: { id: number; pub: Uint8Array };
}

/** What the other side needs to complete the agreement. */
export interface SessionStart {
  ik: Uint8Array;
  ikSig: Uint8Array;
  ek: Uint8Array;
  spkId: number;
  opkId?: number;
}

export interface Agreement {
  sk: Uint8Array;
  ad: Uint8Array;
}

const PREFIX = new Uint8Array(32).fill(0xff);
const SALT = new Uint8Array(32);

export const newIdentity = (): DeviceIdentity => ({ dh: dhGenerate(), sig: sigGenerate() });

export const spkMessage = (id: number, pub: Uint8Array): Uint8Array =>
  concatBytes(SIGNED_PREKEY_LABEL, u32be(id), pub);

export function newSignedPrekey(identity: DeviceIdentity, id: number): SignedPrekey {
  const pair = dhGenerate();
  return { id, ...pair, sig: sign(identity.sig.priv, spkMessage(id, pair.pub)) };
}

export const newOneTimePrekeys = (firstId: number, count: number): OneTimePrekey[] =>
  Array.from({ length: count }, (_, index) => ({ id: firstId + index, ...dhGenerate() }));

const sharedKey = (secrets: Uint8Array[]): Uint8Array =>
  kdf(concatBytes(PREFIX, ...secrets), SALT, AGREEMENT_LABEL, 32);

export function x3dhInitiate(
  own: DeviceIdentity,
  peer: PeerBundle,
): Agreement & { pre: SessionStart } {
  const { signedPrekey, oneTimePrekey } = peer;
  const message = spkMessage(signedPrekey.id, signedPrekey.pub);
  if (!verify(peer.identitySig, message, signedPrekey.sig)) {
    throw new Error('e2ee: signed prekey is not signed by the identity key');
  }
  const ephemeral = dhGenerate();
  const secrets = [
    dh(own.dh.priv, signedPrekey.pub),
    dh(ephemeral.priv, peer.identityDH),
    dh(ephemeral.priv, signedPrekey.pub),
  ];
  if (oneTimePrekey) secrets.push(dh(ephemeral.priv, oneTimePrekey.pub));
  return {
    sk: sharedKey(secrets),
    ad: concatBytes(own.dh.pub, peer.identityDH),
    pre: {
      ik: own.dh.pub,
      ikSig: own.sig.pub,
      ek: ephemeral.pub,
      spkId: signedPrekey.id,
      ...(oneTimePrekey && { opkId: oneTimePrekey.id }),
    },
  };
}

export function x3dhRespond(
  own: DeviceIdentity,
  signedPrekey: SignedPrekey,
  oneTimePrekey: OneTimePrekey | undefined,
  pre: SessionStart,
): Agreement {
  const secrets = [
    dh(signedPrekey.priv, pre.ik),
    dh(own.dh.priv, pre.ek),
    dh(signedPrekey.priv, pre.ek),
  ];
  if (pre.opkId !== undefined) {
    if (oneTimePrekey?.id !== pre.opkId) {
      throw new Error('e2ee: the one-time prekey named by the message is not available');
    }
    secrets.push(dh(oneTimePrekey.priv, pre.ek));
  }
  return { sk: sharedKey(secrets), ad: concatBytes(pre.ik, own.dh.pub) };
}
