/**
 * Decides when this device's keys are published: one run at a time, never during a pause that the
 * server asked for, and with retries after a peer has used a lost prekey.
 */

import { ApiError } from '#/base/errors';
import { deliveryRetryDelay, rateLimitMs, sleep } from '#/base/retry';
import type { Serial } from '#/base/serial';
import { longerWait, msLeft, NO_WAIT, waitFor } from '#/base/wait';
import { createKeyPublisher, type PublisherOptions, REFRESH_FLAG } from './keyPublisher';
import type { KeyValues } from './types';

const REFRESH_MAX_RETRIES = 5;
const REFRESH_BASE_MS = 2000;

interface RegistrationOptions extends PublisherOptions {
  serial: Serial;
  /** Aborts when the account ends. */
  alive: AbortSignal;
}

export function createRegistration(options: RegistrationOptions) {
  const { directory, serial, alive, checkActive } = options;
  let pause = NO_WAIT;
  let refreshing = false;
  const register = createKeyPublisher(options, () => refreshing);

  const ensureRegistered = () =>
    serial(async () => {
      checkActive();
      const pauseMs = msLeft(pause);
      if (pauseMs > 0) {
        const message = 'key directory requested a pause';
        throw new ApiError(429, 'rate_limited', message, pauseMs / 1000);
      }
      try {
        await register();
      } catch (error) {
        pause = longerWait(pause, waitFor(rateLimitMs(error)));
        throw error;
      }
    });

  async function refresh() {
    for (let retry = 0; !alive.aborted; retry += 1) {
      try {
        await ensureRegistered();
        return;
      } catch (error) {
        const delay = deliveryRetryDelay(error, retry);
        if (delay === undefined || retry === REFRESH_MAX_RETRIES) return;
        await sleep(Math.max(delay, REFRESH_BASE_MS * 2 ** retry), alive);
      }
    }
  }

  return {
    ensureRegistered,
    /**
     * Requests a reset without waiting for it, because the caller may hold the lock that the reset
     * needs.
     */
    async prekeysUnusable(keys: KeyValues) {
      checkActive();
      if (refreshing || !directory.reset) return;
      refreshing = true;
      try {
        await keys.set(REFRESH_FLAG, '1');
      } catch (error) {
        refreshing = false;
        throw error;
      }
      // After a failure the flag stays set, so the next registration tries the reset again.
      refresh()
        .catch(() => {})
        .finally(() => {
          refreshing = false;
        });
    },
  };
}
