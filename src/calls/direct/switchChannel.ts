/** Tells the other end whether our microphone and camera are on, and receives the same from it. */
import type { P2PSnapshot } from './P2PConnection';

export interface SwitchChannelOptions {
  peer: RTCPeerConnection;
  snapshot(): P2PSnapshot;
  report(change: Partial<P2PSnapshot>): void;
}

export function createSwitchChannel({ peer, snapshot, report }: SwitchChannelOptions) {
  // Both ends make the same channel, so it needs no announcement.
  const channel = peer.createDataChannel('state', { negotiated: true, id: 0 });

  function send(): void {
    const { micOn: mic, camOn: cam } = snapshot();
    try {
      if (channel.readyState === 'open') channel.send(JSON.stringify({ mic, cam }));
    } catch {
      // The channel is closing, and the connection's state reports that.
    }
  }

  channel.onopen = send;
  channel.onmessage = ({ data }) => {
    try {
      const { mic, cam } = JSON.parse(data);
      report({ peerMicOn: mic !== false, peerCamOn: cam !== false });
    } catch {
      // Anything but a JSON object is not meant for this version.
    }
  };

  return { send };
}

export type SwitchChannel = ReturnType<typeof createSwitchChannel>;
