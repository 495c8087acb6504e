/**
 * Adapts the key requests of one account to the key manager, decoding the server's records to
 * bytes.
 */
import type { UserId } from '#/base/ids';
import { fromB64, publicKeyFromB64 } from './bytes';
import type { DeviceBundle, KeyCalls, KeyDirectory } from './types';
import type { PeerBundle } from './x3dh';

/**
 * Opens a single key session for the account, and all requests and the `signal` belong to it.
 * `reset` exists only if the session offers `deleteKeys`, so callers can test for its presence.
 */
export function apiDirectory(
  api: { keySession(userId: UserId): KeyCalls },
  userId: UserId,
): KeyDirectory {
  const calls = api.keySession(userId);
  return {
    signal: calls.signal,
    publish: (keys) => calls.publishKeys(keys),
    count: () => calls.keyCount(),
    bundles: (of, signal) => calls.userKeys(of, signal),
    ...(calls.deleteKeys && { reset: () => calls.deleteKeys!() }),
  };
}

/**
 * Throws if any public key is not 32 bytes long. The signature is only decoded here, not verified.
 * A bundle without a one-time prekey yields no such property at all.
 */
export function toBundle(bundle: DeviceBundle): PeerBundle {
  const { signedPrekey, oneTimePrekey } = bundle;
  return {
    identityDH: publicKeyFromB64(bundle.identityDH),
    identitySig: publicKeyFromB64(bundle.identitySig),
    signedPrekey: {
      id: signedPrekey.id,
      pub: publicKeyFromB64(signedPrekey.pub),
      sig: fromB64(signedPrekey.sig),
    },
    ...(oneTimePrekey && {
      oneTimePrekey: { id: oneTimePrekey.id, pub: publicKeyFromB64(oneTimePrekey.pub) },
    }),
  };
}
