/** Writes assets/message.wav: two short rising notes, as 16-bit mono PCM. */
import { writeFileSync } from 'node:fs';

const RATE = 22_050;
const COUNT = Math.round(RATE * 0.4);

function note(hertz, seconds) {
  if (seconds < 0) return 0;
  return (
    Math.min(1, seconds / 0.005) * Math.exp(-18 * seconds) * Math.sin(2 * Math.PI * hertz * seconds)
  );
}

const wave = Buffer.alloc(44 + COUNT * 2);
wave.write('RIFF', 0);
wave.writeUInt32LE(wave.length - 8, 4);
wave.write('WAVEfmt ', 8);
wave.writeUInt32LE(16, 16);
wave.writeUInt16LE(1, 20); // PCM
wave.writeUInt16LE(1, 22); // channels
wave.writeUInt32LE(RATE, 24);
wave.writeUInt32LE(RATE * 2, 28); // bytes per second
wave.writeUInt16LE(2, 32); // bytes per sample
wave.writeUInt16LE(16, 34); // bits per sample
wave.write('data', 36);
wave.writeUInt32LE(COUNT * 2, 40);
for (let index = 0; index < COUNT; index++) {
  const seconds = index / RATE;
  const sample = note(880, seconds) + note(1319, seconds - 0.09);
  wave.writeInt16LE(Math.round(sample * 9000), 44 + index * 2);
}
writeFileSync(new URL('../assets/message.wav', import.meta.url), wave);
