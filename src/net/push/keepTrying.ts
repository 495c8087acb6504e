/**
 * Repeats the push registration until the server has the token or says that it sends no push. It
 * retries on a timer, and when the app returns to the foreground.
 */
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { AppLife } from '#/platform/appLife.types';
import type { createPushEnable } from './pushEnable';
import { type PushLifetime, retryTicker } from './pushLifetime';
import { resetPolicy } from './pushRetry';

/**
 * The part of the push options that the retries read; tests can fake it with a single method.
 */
interface Phone {
  appLife: Pick<AppLife, 'onState'>;
  isPhysical: boolean;
}

const FOREGROUND_GAP_MS = 60_000;

export function keepTrying(
  life: PushLifetime,
  enable: ReturnType<typeof createPushEnable>,
  phone: Phone,
) {
  let isDone = false;
  let isTrying = false;
  // Only the first attempt may show the permission prompt; later ones pass `mayAsk` as false.
  let hasAsked = false;
  let foregroundGap = NO_WAIT;
  const retry = retryTicker(life, () => void attempt());

  async function attempt() {
    if (life.isStopped() || isTrying || isDone || life.policy.stopped) return;
    // The ticker caps its delay, so it can fire while the policy still waits; it is then armed for
    // the rest.
    if (isWaiting(life.policy.wait)) return retry.arm();
    isTrying = true;
    foregroundGap = waitFor(FOREGROUND_GAP_MS);
    const mayAsk = !hasAsked;
    hasAsked = true;
    const outcome = await enable(life, mayAsk);
    isTrying = false;
    // After 'denied' this stays false and no timer runs, so a later return to the foreground
    // checks the permission again.
    isDone = outcome === 'on' || outcome === 'off';
    if (outcome === 'unavailable' && phone.isPhysical) retry.arm();
  }

  life.tryLater = () => {
    // `attempt` returns at once while this is true, so a failed refresh after a success would not
    // be repeated.
    isDone = false;
    retry.arm();
  };

  const stopListening = phone.appLife.onState((state) => {
    const isEarly = isWaiting(foregroundGap) || isWaiting(life.policy.wait);
    if (state !== 'active' || isEarly) return;
    // Once the last wait is over, coming back starts the steps again; a permanent failure stays
    // stopped.
    if (life.policy.stopped && !life.policy.permanent) {
      resetPolicy(life.policy);
      isDone = false;
    }
    void attempt();
  });
  life.cleanups.add(stopListening);
  void attempt();
}
