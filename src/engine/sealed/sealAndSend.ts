/**
 * Sends one text to every device of every member. If the set of devices has changed, the server
 * refuses the post and lists the current ones, and the text is sealed again for exactly those.
 */
import { ApiError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { E2EEError } from '#/crypto/E2EEError';
import type { Check, DeviceRef, E2EE, SealedCopy } from '#/crypto/types';
import { NotSynced } from '#/engine/chatErrors';

const ATTEMPTS = 4;

interface Options<T> {
  enc: E2EE;
  userIds: UserId[];
  text: string;
  post(copies: SealedCopy[]): Promise<T>;
  /** These get a new session with the first attempt. */
  fresh?: DeviceRef[];
  /** Copies for the first attempt, if the text has been sealed already. */
  sealedAhead?: Promise<SealedCopy[]>;
  check: Check;
}

const keyOf = ({ userId, deviceId }: DeviceRef) => `${userId}/${deviceId}`;

function isSameSet(a: readonly DeviceRef[] | undefined, b: readonly DeviceRef[]): boolean {
  const keys = new Set(a?.map(keyOf));
  return a?.length === b.length && b.every((device) => keys.has(keyOf(device)));
}

/**
 * If a known device has no session, it may have signed out. Posting no copies makes the server list
 * the current devices.
 */
async function firstCopies({ enc, userIds, text, fresh, sealedAhead }: Options<unknown>) {
  try {
    return await (sealedAhead ?? enc.seal(text, userIds, undefined, fresh && { fresh }));
  } catch (error) {
    if (error instanceof E2EEError && error.code === 'no_session') return [];
    throw error;
  }
}

export async function sealAndSend<T>(options: Options<T>): Promise<T> {
  const { enc, userIds, text, post, check } = options;
  let devices: DeviceRef[] | undefined;
  let isRegistered = false;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    check();
    const copies = devices
      ? await enc.seal(text, userIds, devices, { areAll: true })
      : await firstCopies(options);
    check();
    try {
      const answer = await post(copies);
      check();
      return answer;
    } catch (error) {
      check();
      if (!(error instanceof ApiError && error.code === 'devices_changed' && error.devices)) {
        throw error;
      }
      // Our member list is outdated. Never seal for a user who is not a known member.
      if (error.devices.some(({ userId }) => !userIds.includes(userId))) throw new NotSynced();
      if (!isRegistered && isSameSet(devices, error.devices)) {
        await enc.ensureRegistered();
        isRegistered = true;
      }
      devices = error.devices;
    }
  }
  throw new ApiError(409, 'devices_changed', 'could not cover the receiving devices');
}
