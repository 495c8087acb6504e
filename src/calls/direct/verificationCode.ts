/** Four digits from both ends' certificate fingerprints. Equal codes mean that nobody is in between. */
import { utf8 } from '#/crypto/bytes';
import { sha256 } from '#/crypto/primitives';

const PREFIX = 'a=fingerprint:';

const fingerprintOf = (sdp = '') =>
  sdp
    .split(/\r?\n/)
    .find((line) => line.startsWith(PREFIX))
    ?.slice(PREFIX.length)
    .trim()
    .toLowerCase();

export function verificationCodeOf(localSdp?: string, remoteSdp?: string): string | undefined {
  const fingerprints = [fingerprintOf(localSdp), fingerprintOf(remoteSdp)];
  if (!fingerprints.every(Boolean)) return undefined;
  const [high = 0, low = 0] = sha256(utf8(fingerprints.sort().join('|')));
  return String((high * 256 + low) % 10_000).padStart(4, '0');
}
