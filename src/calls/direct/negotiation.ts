/** Offers, answers and ICE candidates of one peer connection. Only the caller ever offers. */
import type { CallSignal } from '#/net/records';
import type { Signalling } from './signalling';

export interface NegotiationOptions {
  peer: RTCPeerConnection;
  isCaller: boolean;
  isActive(): boolean;
  send: Signalling['send'];
}

export function createNegotiation({ peer, isCaller, isActive, send }: NegotiationOptions) {
  /** Candidates can overtake the description that they belong to. Undefined once it is set. */
  let pendingIce: RTCIceCandidateInit[] | undefined = [];
  let hasOffered = false;
  let lastDescription: string | undefined;

  async function publish(kind: 'offer' | 'answer', description: RTCSessionDescriptionInit) {
    if (!isActive()) return;
    await peer.setLocalDescription(description);
    await send(kind, { type: description.type, sdp: description.sdp });
  }

  async function addCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    try {
      if (isActive()) await peer.addIceCandidate(candidate);
    } catch {
      // One unusable candidate doesn't matter while others work.
    }
  }

  /**
   * The system repeats a request whose connection broke, so the server can pass a signal on twice.
   * The second answer to one offer would be an error, and end the call.
   */
  function isRepeated(description: unknown): boolean {
    const before = lastDescription;
    lastDescription = JSON.stringify(description);
    return lastDescription === before;
  }

  async function setRemote(description: unknown): Promise<void> {
    await peer.setRemoteDescription(description as RTCSessionDescriptionInit);
    const waiting = pendingIce ?? [];
    pendingIce = undefined;
    for (const candidate of waiting) await addCandidate(candidate);
  }

  async function renegotiate(): Promise<void> {
    try {
      if (isActive()) await publish('offer', await peer.createOffer({ iceRestart: true }));
    } catch {
      // The reconnect period then runs out and moves the call to the media room.
    }
  }

  peer.onicecandidate = ({ candidate }) =>
    void (candidate ? send('ice', candidate.toJSON()) : send('ice-done'));
  peer.onnegotiationneeded = () => void (hasOffered && renegotiate());

  return {
    async offer(): Promise<void> {
      await publish('offer', await peer.createOffer());
      hasOffered = true;
    },
    async handle({ kind, data }: CallSignal): Promise<void> {
      if ((kind === 'offer' || kind === 'answer') && isRepeated(data)) return;
      if (kind === 'offer' && !isCaller) {
        await setRemote(data);
        if (isActive()) await publish('answer', await peer.createAnswer());
      } else if (kind === 'answer' && isCaller) await setRemote(data);
      else if (kind === 'ice' && data) {
        if (pendingIce) pendingIce.push(data);
        else await addCandidate(data);
      }
    },
  };
}

export type Negotiation = ReturnType<typeof createNegotiation>;
