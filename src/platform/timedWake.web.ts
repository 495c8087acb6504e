/** A browser can't wake a closed tab, and an open one has its own timers. */
import type { TimedWake } from './timedWake.types';

export const timedWake: TimedWake | null = null;
