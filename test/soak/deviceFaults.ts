/** Faults of the phone itself: a full storage and a wrong clock. */

import type { Device } from '#test/simulation/device';
import { pick } from '#test/simulation/random';
import type { Soak } from './actions';

const MINUTE = 60_000;
const STORE_FULL_MAX_MS = 2 * MINUTE;
const CLOCK_SHIFTS_MS = [-180 * MINUTE, -5 * MINUTE, -1000, 5 * MINUTE, 60 * MINUTE];

export function fillStore({ world, counts }: Soak, device: Device) {
  counts.fullStores += 1;
  device.fillStore(world.random() * STORE_FULL_MAX_MS);
}

/** All devices and the server share one date. */
export function shiftClock({ world, counts, sent }: Soak) {
  counts.clockShifts += 1;
  world.shiftDate(pick(world.random, CLOCK_SHIFTS_MS));
  // Whether a scheduled message is now due, missed or hours away depends on the date.
  for (const one of sent.values()) {
    if (one.isScheduled) Object.assign(one, { mustArrive: false, isDiscarded: true });
  }
}
