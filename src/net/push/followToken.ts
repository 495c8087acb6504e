/** Registers each new push token that the phone issues, retrying failures, until the lifetime ends. */
import { isWaiting } from '#/base/wait';
import type { Notifications, PushToken } from '#/platform/notifications.types';
import { type PushLifetime, retryTicker } from './pushLifetime';
import { countFailure, resetPolicy } from './pushRetry';

export function followToken(
  notifications: Notifications,
  life: PushLifetime,
  register: (token: PushToken) => Promise<void>,
) {
  if (life.isListening) return;
  life.isListening = true;
  let pending: PushToken | undefined;
  let isReplacing = false;
  const retry = retryTicker(life, () => void replace());

  async function replace(): Promise<void> {
    if (life.isStopped() || isReplacing || !pending || life.policy.stopped) return;
    if (isWaiting(life.policy.wait)) return retry.arm();
    const next = pending;
    isReplacing = true;
    try {
      await register(next);
      resetPolicy(life.policy);
      if (pending === next) pending = undefined;
    } catch (error) {
      if (!life.isStopped()) countFailure(life.policy, error);
    }
    isReplacing = false;
    // Register at once unless a retry is pending; in that case a newer token also waits for the
    // retry.
    await replace();
  }

  const stopListening = notifications.onToken((token) => {
    if (life.isStopped() || token.token === pending?.token) return;
    pending = token;
    retry.cancel();
    void replace();
  });
  life.cleanups.add(stopListening);
}
