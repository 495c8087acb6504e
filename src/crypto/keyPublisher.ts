/**
 * Keeps this device's public keys published in the server's key directory. Private keys are stored
 * before the public ones are published, and kept while a peer may still use them.
 */
import { isWaiting, waitFor } from '#/base/wait';
import {
  currentSpk,
  type DeviceKeys,
  type DeviceKeysReader,
  publishedKeys,
  saveDeviceKeys,
  withNewOtps,
  withNewSpk,
} from './deviceKeys';
import { draftOver } from './keyDraft';
import type { Check, KeyDirectory, KeyValues } from './types';

const SPK_MAX_AGE = 7 * 24 * 3_600_000;
const OTP_REFILL_BELOW = 20;
const RESET_MIN_GAP = 3_600_000;

/** The identity, and the signed prekey, that the directory last accepted. */
const PUBLISHED = 'e2ee:published';
const PUBLISHED_SPK = 'e2ee:published-spk';
/** The id of the first one-time prekey that the directory has not accepted yet. */
const UNSENT_OTPS = 'e2ee:unsent';
export const REFRESH_FLAG = 'e2ee:refresh';
const REFRESHED_AT = 'e2ee:refreshed';

export interface PublisherOptions {
  kv: KeyValues;
  directory: KeyDirectory;
  deviceKeys: DeviceKeysReader;
  now: () => number;
  checkActive: Check;
}

/**
 * The keys to publish. The directory doesn't have the one-time prekeys from `firstOtpId` on yet.
 */
interface Stock {
  keys: DeviceKeys;
  firstOtpId: number;
}

/** Returns a function that brings the directory up to date. Calls must not overlap. */
export function createKeyPublisher(options: PublisherOptions, isResetWanted: () => boolean) {
  const { kv, directory, deviceKeys, now, checkActive } = options;

  const whileActive = async <T>(step: Promise<T>): Promise<T> => {
    const result = await step;
    checkActive();
    return result;
  };

  /**
   * Resets the directory when peers hold prekeys that this device has lost, at most once an hour.
   */
  async function resetIfWanted(): Promise<boolean> {
    if (!directory.reset) return false;
    if (!isResetWanted() && !(await kv.get(REFRESH_FLAG))) return false;
    const resetAt = Number(await kv.get(REFRESHED_AT));
    if (isWaiting(waitFor(RESET_MIN_GAP, resetAt), now())) return false;
    checkActive();
    await whileActive(directory.reset());
    await kv.write(
      new Map([
        [REFRESHED_AT, String(now())],
        [REFRESH_FLAG, null],
      ]),
    );
    return true;
  }

  /**
   * After a failed publish the same batch is sent again. Generating a new one each time would evict
   * private keys that peers still need. A full count on the server shows that the batch did arrive.
   */
  async function refill(keys: DeviceKeys, left: number, isPublished: boolean): Promise<Stock> {
    const unsent = Number((await kv.get(UNSENT_OTPS)) ?? keys.nextOtpId);
    if (left >= 0 && left < OTP_REFILL_BELOW && unsent < keys.nextOtpId) {
      return { keys, firstOtpId: unsent };
    }
    if (left >= OTP_REFILL_BELOW && unsent < keys.nextOtpId) await kv.del(UNSENT_OTPS);
    const isShort = left >= 0 && (left < OTP_REFILL_BELOW || !isPublished);
    return { keys: isShort ? withNewOtps(keys) : keys, firstOtpId: keys.nextOtpId };
  }

  async function publish({ keys, firstOtpId }: Stock) {
    const draft = draftOver(kv);
    await saveDeviceKeys(draft, keys);
    if (firstOtpId < keys.nextOtpId) await draft.set(UNSENT_OTPS, String(firstOtpId));
    checkActive();
    await whileActive(draft.commit());
    await whileActive(directory.publish(publishedKeys(keys, firstOtpId)));
    await kv.write(
      new Map([
        [PUBLISHED, keys.identity.dhPub],
        [PUBLISHED_SPK, String(currentSpk(keys).id)],
        ...(firstOtpId < keys.nextOtpId ? [[UNSENT_OTPS, null] as const] : []),
      ]),
    );
    checkActive();
  }

  return async function register() {
    let keys = await whileActive(deviceKeys());
    if (now() - currentSpk(keys).at > SPK_MAX_AGE) keys = withNewSpk(keys, now());
    let left = await whileActive(directory.count());
    if (left >= 0 && (await whileActive(resetIfWanted()))) left = 0;

    const isPublished = (await kv.get(PUBLISHED)) === keys.identity.dhPub;
    const isSpkKnown = (await kv.get(PUBLISHED_SPK)) === String(currentSpk(keys).id);
    const stock = await whileActive(refill(keys, left, isPublished));
    const hasNewOtps = stock.firstOtpId < stock.keys.nextOtpId;
    if (left < 0 || hasNewOtps || !isPublished || !isSpkKnown) await publish(stock);
  };
}
