/** The length of a call, without the time that the user spent waiting alone. */
import { twoDigits } from '#/base/time';

export interface CallClock {
  /** Milliseconds counted before the current run. */
  base: number;
  /** When the current run began. Absent while paused. */
  since?: number;
}

const elapsedMs = ({ base, since }: CallClock, now: number) =>
  base + (since === undefined ? 0 : Math.max(0, now - since));

export const clockRun = (clock: CallClock, now: number): CallClock => ({ since: now, ...clock });
export const clockPause = (clock: CallClock, now: number): CallClock => ({
  base: elapsedMs(clock, now),
});
export const clockSecs = (clock: CallClock, now: number) =>
  Math.floor(elapsedMs(clock, now) / 1000);

/** "0:05", "12:34", "1:02:03". */
export function clockText(seconds: number): string {
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  return `${hours > 0 ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}`;
}
