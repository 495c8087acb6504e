/**
 * Encrypts a text for a list of devices, starting sessions where needed. Sessions are stored before
 * any ciphertext is returned, because reusing a message key would expose both texts.
 */
import type { UserId } from '#/base/ids';
import { utf8 } from './bytes';
import { toBundle } from './directory';
import { E2EEError } from './E2EEError';
import { draftOver } from './keyDraft';
import {
  clearFailures,
  loadSession,
  remember,
  retire,
  sameDevice,
  saveSession,
  trust,
} from './peers';
import { Session } from './Session';
import type { DeviceBundle, DeviceRef, KeyDirectory, KeyValues, SealedCopy } from './types';
import type { DeviceIdentity } from './x3dh';

interface SealRequest {
  text: string;
  receivers: DeviceRef[];
  /** Devices that get a new session even if they have one. */
  fresh: DeviceRef[];
  own: DeviceIdentity;
  directory: Pick<KeyDirectory, 'bundles'>;
}

/** Asks the directory once for each user. */
function bundleSource(directory: SealRequest['directory']) {
  const lists = new Map<UserId, DeviceBundle[]>();
  return async (device: DeviceRef) => {
    const list = lists.get(device.userId) ?? (await directory.bundles(device.userId));
    lists.set(device.userId, list);
    const bundle = list.find(({ deviceId }) => deviceId === device.deviceId);
    if (bundle) return toBundle(bundle);
    const reason = 'no keys published for a device that must receive the message';
    throw new E2EEError('no_session', reason, device);
  };
}

export async function sealFor(keys: KeyValues, request: SealRequest): Promise<SealedCopy[]> {
  const { receivers, fresh, own, directory } = request;
  const plain = utf8(request.text);
  const bundleOf = bundleSource(directory);

  const sessionWith = async (draft: KeyValues, device: DeviceRef) => {
    const present = await loadSession(draft, device);
    if (present && !fresh.some((other) => sameDevice(other, device))) return present;
    const bundle = await bundleOf(device);
    await trust(draft, device, bundle.identityDH);
    const started = Session.initiate(own, bundle);
    if (present) {
      await retire(draft, device, present);
      await clearFailures(draft, device);
    }
    await remember(draft, device);
    return started;
  };

  const copies: SealedCopy[] = [];
  const all = draftOver(keys);
  try {
    for (const { userId, deviceId } of receivers) {
      const device = { userId, deviceId };
      const draft = draftOver(all);
      const session = await sessionWith(draft, device);
      const body = JSON.stringify(session.encrypt(plain));
      await saveSession(draft, device, session);
      await draft.commit();
      copies.push({ ...device, body });
    }
  } finally {
    // Commit after a failure too: the sessions created so far have consumed their peers' prekeys.
    await all.commit();
  }
  return copies;
}
