/**
 * Runs the server and every client in one process, on one clock that the test moves. Requests go
 * through a simulated network. Nothing depends on real time or on chance, so a seed repeats its run.
 */
import { setMaxListeners } from 'node:events';
import { openLocalStore } from '#/store/openLocalStore';
import { createService, type Service } from '#server/handler';
import { createSimulatedClock } from './clock';
import { createNetwork, type Network } from './network';
import { type Random, seeded, seedSecureRandom } from './random';
import { keepSecretsInMemory } from './secrets';

/** The server's address as the clients see it. */
export const ADDRESS = 'http://soak.test';
const START = Date.parse('2026-03-02T08:00:00Z');
const DURING_STEP_MS = 100;
const DURING_LIMIT_MS = 300_000;

// All work of an account listens to one signal, and Node warns of more than ten listeners.
setMaxListeners(100);

// Loading the SQL engine takes real time and random bytes, so it must not be part of a run.
await openLocalStore('soak', 'warm-up').getMeta('warm-up');

export interface World {
  readonly service: Service;
  readonly network: Network;
  readonly random: Random;
  /** Moves the clock forward, and lets everything that becomes due finish. */
  pass(ms: number): Promise<void>;
  /** Sets the date forward or back, for all devices and the server. Timers don't notice. */
  shiftDate(ms: number): void;
  /** Moves the clock until the work has settled. */
  during<T>(work: Promise<T>): Promise<T>;
  close(): void;
}

export function createWorld(seed: number): World {
  const restoreSecrets = keepSecretsInMemory();
  const restoreSecureRandom = seedSecureRandom(seed + 2);
  const clock = createSimulatedClock(START);
  const service = createService();
  const network = createNetwork(service, seed);
  const real = { fetch: globalThis.fetch, random: Math.random };
  Math.random = seeded(seed + 1);
  globalThis.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    return address.startsWith(ADDRESS) ? network.fetch(address, init) : real.fetch(input, init);
  };

  async function during<T>(work: Promise<T>): Promise<T> {
    let isSettled = false;
    const onSettled = () => {
      isSettled = true;
    };
    work.then(onSettled, onSettled);
    for (let waited = 0; !isSettled && waited < DURING_LIMIT_MS; waited += DURING_STEP_MS) {
      await clock.pass(DURING_STEP_MS);
    }
    if (!isSettled) throw new Error('the work did not settle within five simulated minutes');
    return work;
  }

  return {
    service,
    network,
    random: seeded(seed),
    pass: clock.pass,
    shiftDate: clock.shift,
    during,
    close() {
      service.close();
      globalThis.fetch = real.fetch;
      Math.random = real.random;
      clock.close();
      restoreSecureRandom();
      restoreSecrets();
    },
  };
}
