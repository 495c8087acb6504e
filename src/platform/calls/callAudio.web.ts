/** A browser has no audio routes and no call service. Its ring tones are synthesised. */
import type { CallAudio, CallAudioSession } from './callAudio.types';

export const audioSession: CallAudioSession = {
  start: async () => {},
  stop: async () => {},
  outputs: async () => [],
  select: async () => {},
};

let ringing: AudioContext | undefined;

function stopRinging(): void {
  void ringing?.close();
  ringing = undefined;
}

/** Loops a tone of one second and a pause. */
function ring(hertz: number, periodSec: number): void {
  stopRinging();
  if (typeof AudioContext === 'undefined') return;
  ringing = new AudioContext();
  const rate = ringing.sampleRate;
  const buffer = ringing.createBuffer(1, rate * periodSec, rate);
  const samples = buffer.getChannelData(0);
  for (let index = 0; index < rate; index++) {
    const phase = (Math.PI * index) / rate;
    samples[index] = 0.1 * Math.sin(phase) * Math.sin(2 * hertz * phase);
  }
  const source = new AudioBufferSourceNode(ringing, { buffer, loop: true });
  source.connect(ringing.destination);
  source.start();
}

export const callAudio: CallAudio = {
  startRinging: () => ring(660, 2),
  startRingback: () => ring(425, 4),
  stopRinging,
  startCallService: () => {},
  stopCallService: () => {},
};
