/**
 * Repeats the push registration until the server has the token or says that it sends no push. It
 * retries on a timer, and when the app returns to the foreground.
 */
import type { AppLife } from '#/platform/appLife.types';
import type { createPushEnable } from './pushEnable';
import { type PushLifetime, retryTicker } from './pushLifetime';
import { resetPolicy } from './pushRetry';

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
  let hasAsked = false;
  let lastTry = Number.NEGATIVE_INFINITY;
  const retry = retryTicker(life, () => void attempt());

  async function attempt() {
    if (life.isStopped() || isTrying || isDone || life.policy.stopped) return;
    if (life.policy.retryAt > Date.now()) return retry.arm();
    isTrying = true;
    lastTry = Date.now();
    const mayAsk = !hasAsked;
    hasAsked = true;
    const outcome = await enable(life, mayAsk);
    isTrying = false;
    isDone = outcome === 'on' || outcome === 'off';
    if (outcome === 'unavailable' && phone.isPhysical) retry.arm();
  }

  life.tryLater = () => {
    isDone = false;
    retry.arm();
  };

  const stopListening = phone.appLife.onState((state) => {
    const now = Date.now();
    const isEarly = now - lastTry < FOREGROUND_GAP_MS || life.policy.retryAt > now;
    if (state !== 'active' || isEarly) return;
    if (life.policy.stopped && !life.policy.permanent) {
      resetPolicy(life.policy);
      isDone = false;
    }
    void attempt();
  });
  life.cleanups.add(stopListening);
  void attempt();
}
