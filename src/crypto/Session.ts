/**
 * The encrypted channel between this device and one other. Until the peer has replied, each message
 * from the initiator includes the key agreement data that the peer needs to set up its side.
 */
import { parseRecord } from '#/base/json';
import { fromB64, fromHex, readU32, toB64, toHex } from './bytes';
import {
  alreadyReceived,
  decrypt,
  deserializeRatchet,
  encrypt,
  initInitiator,
  initResponder,
  isCurrentChain,
  type RatchetState,
  type SerializedRatchet,
  serializeRatchet,
} from './ratchet';
import {
  type DeviceIdentity,
  type OneTimePrekey,
  type PeerBundle,
  type SessionStart,
  type SignedPrekey,
  x3dhInitiate,
  x3dhRespond,
} from './x3dh';

/** A `SessionStart` with its keys in base64. */
export interface SentStart {
  ik: string;
  ikSig: string;
  ek: string;
  spkId: number;
  opkId?: number;
}

/** The wire format of one text encrypted for one device. */
export interface SealedBody {
  v: 1;
  pre?: SentStart;
  h: string;
  c: string;
}

/** The stored form. Keys are hex, except in the start block, which keeps its wire format. */
export interface SessionRecord {
  ratchet: SerializedRatchet;
  pre?: SentStart;
  peerIk: string;
  peerIkSig?: string;
  acceptedEk?: string;
}

const toSent = ({ ik, ikSig, ek, spkId, opkId }: SessionStart): SentStart => ({
  ik: toB64(ik),
  ikSig: toB64(ikSig),
  ek: toB64(ek),
  spkId,
  ...(opkId !== undefined && { opkId }),
});

const fromSent = ({ ik, ikSig, ek, spkId, opkId }: SentStart): SessionStart => ({
  ik: fromB64(ik),
  ikSig: fromB64(ikSig),
  ek: fromB64(ek),
  spkId,
  ...(opkId !== undefined && { opkId }),
});

/** How many texts the device had sealed with the same sequence of keys before this one. */
export function keysBefore(body: string): number {
  try {
    return readU32(fromB64(String(parseRecord(body)?.h)), 36);
  } catch {
    // It will not open either.
    return 0;
  }
}

export class Session {
  private constructor(
    private readonly state: RatchetState,
    private pre: SessionStart | undefined,
    readonly peerIk: Uint8Array,
    readonly peerIkSig?: Uint8Array,
    /** Only on the responder's side: the initiator's ephemeral key, in hex. */
    readonly acceptedEk?: string,
  ) {}

  static initiate(own: DeviceIdentity, peer: PeerBundle): Session {
    const { sk, ad, pre } = x3dhInitiate(own, peer);
    const state = initInitiator(sk, peer.signedPrekey.pub, ad);
    return new Session(state, pre, peer.identityDH, peer.identitySig);
  }

  static accept(
    own: DeviceIdentity,
    signedPrekey: SignedPrekey,
    oneTimePrekey: OneTimePrekey | undefined,
    body: SealedBody,
  ): { session: Session; plaintext: Uint8Array } {
    if (!body.pre) throw new Error('e2ee: not a first message');
    const pre = fromSent(body.pre);
    if (pre.spkId !== signedPrekey.id) throw new Error('e2ee: signed prekey mismatch');
    const { sk, ad } = x3dhRespond(own, signedPrekey, oneTimePrekey, pre);
    const state = initResponder(sk, signedPrekey, ad);
    const session = new Session(state, undefined, pre.ik, pre.ikSig, toHex(pre.ek));
    return { session, plaintext: session.decrypt(body) };
  }

  encrypt(plain: Uint8Array): SealedBody {
    const { header, ciphertext } = encrypt(this.state, plain);
    return {
      v: 1,
      ...(this.pre && { pre: toSent(this.pre) }),
      h: toB64(header),
      c: toB64(ciphertext),
    };
  }

  decrypt(body: SealedBody): Uint8Array {
    if (body.v !== 1) throw new Error('e2ee: unsupported version');
    const plain = decrypt(this.state, fromB64(body.h), fromB64(body.c));
    this.pre = undefined;
    return plain;
  }

  alreadyOpened(body: SealedBody): boolean {
    try {
      return alreadyReceived(this.state, fromB64(body.h));
    } catch {
      return false;
    }
  }

  /** Whether the peer has used another ratchet key since it encrypted this body. */
  hasLeftChainOf(body: SealedBody): boolean {
    try {
      return !isCurrentChain(this.state, fromB64(body.h));
    } catch {
      return false;
    }
  }

  /** Whether the body carries the same key agreement that this session was created from. */
  isFirstMessageOf(body: SealedBody): boolean {
    return body.pre !== undefined && toHex(fromB64(body.pre.ek)) === this.acceptedEk;
  }

  toJSON(): SessionRecord {
    return {
      ratchet: serializeRatchet(this.state),
      ...(this.pre && { pre: toSent(this.pre) }),
      peerIk: toHex(this.peerIk),
      ...(this.peerIkSig && { peerIkSig: toHex(this.peerIkSig) }),
      ...(this.acceptedEk !== undefined && { acceptedEk: this.acceptedEk }),
    };
  }

  static fromJSON(record: SessionRecord): Session {
    return new Session(
      deserializeRatchet(record.ratchet),
      record.pre && fromSent(record.pre),
      fromHex(record.peerIk),
      record.peerIkSig ? fromHex(record.peerIkSig) : undefined,
      record.acceptedEk,
    );
  }
}
