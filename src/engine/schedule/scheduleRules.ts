/** Rules and texts for scheduling a message. All times are in the device's time zone. */

import { NotSynced } from '#/engine/chatErrors';
import { keyIn } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusalOf } from '#/model/chats/refusals';
import type { ChatRow } from '#/model/records';

/**
 * Both limits are inclusive: a time exactly 60,000 ms or exactly 365 days ahead is accepted.
 */
export const SCHEDULE_MIN_AHEAD_MS = 60_000;
export const SCHEDULE_MAX_AHEAD_MS = 365 * 24 * 3_600_000;
/** "Tonight" is offered no later than this before it. */
const TONIGHT_AHEAD_MS = 30 * 60_000;

export type SchedulePreset = 'hour' | 'tonight' | 'tomorrow';
export type ScheduleProblem = 'invalid' | 'soon' | 'far';

export const canSchedule = (chat: ChatRow) =>
  chat.type !== 'channel' && Boolean(chat.live && !chat.blocked && !chat.frozen && !chat.removed);

export const scheduleNoteKey = (chat: ChatRow) =>
  chat.e2ee ? 'shared.schedule.noteDevice' : 'shared.schedule.note';

/** By the calendar, not by adding hours: a day in which the clocks change has 23 or 25. */
function onDay(base: Date, dayOffset: number, hours: number, minutes = 0): Date {
  // The Date constructor carries overflow into the next month, so 31 March with an offset of 1
  // becomes 1 April.
  return new Date(base.getFullYear(), base.getMonth(), base.getDate() + dayOffset, hours, minutes);
}

export function schedulePresets(now: Date): { preset: SchedulePreset; at: Date }[] {
  // Adds a true hour and then drops the seconds, so 19:35:40 gives 20:35:00, which can be up to a
  // minute less than an hour away.
  const hour = new Date(now.getTime() + 3_600_000);
  hour.setSeconds(0, 0);
  const tonight = onDay(now, 0, 20);
  const isEarly = tonight.getTime() - now.getTime() > TONIGHT_AHEAD_MS;
  return [
    { preset: 'hour', at: hour },
    ...(isEarly ? [{ preset: 'tonight' as const, at: tonight }] : []),
    { preset: 'tomorrow', at: onDay(now, 1, 9) },
  ];
}

export const schedulePresetKey = (preset: SchedulePreset) =>
  `shared.schedule.preset.${preset}` as const;

export function scheduleProblem(
  date: Date | null | undefined,
  now: Date | number = Date.now(),
): ScheduleProblem | undefined {
  // A missing date and an invalid Date both end up as NaN. It needs its own test below, because
  // comparisons with NaN are false and the date would otherwise pass as usable.
  const ahead = date ? date.getTime() - Number(now) : Number.NaN;
  if (Number.isNaN(ahead)) return 'invalid';
  if (ahead < SCHEDULE_MIN_AHEAD_MS) return 'soon';
  return ahead > SCHEDULE_MAX_AHEAD_MS ? 'far' : undefined;
}

export const scheduleProblemKey = (problem: ScheduleProblem) =>
  `shared.schedule.problem.${problem}` as const;

/** What the user types into the time field, tidied: 930 becomes 9:30. */
export function typedTime(text: string): string {
  const digits = text.replace(/\D/g, '').slice(0, 4);
  // Up to two digits stay as they are, since they may still be the hour. From three on, the last
  // two are the minutes: 0930 becomes 09:30.
  return digits.length < 3 ? digits : `${digits.slice(0, -2)}:${digits.slice(-2)}`;
}

/** The typed time on the day `dayOffset` days after `base`. */
export function timeOnDay(base: Date, dayOffset: number, text: string): Date | undefined {
  // Accepts a colon or a dot, and needs exactly two minute digits, so "9:3" and "930" give
  // undefined. The empty array stands in for a failed match and leaves `hours` undefined.
  const [, hours, minutes] = /^\s*(\d{1,2})[:.](\d{2})\s*$/.exec(text) ?? [];
  if (hours === undefined || Number(hours) > 23 || Number(minutes) > 59) return undefined;
  return onDay(base, dayOffset, Number(hours), Number(minutes));
}

/**
 * Reasons that have a text of their own; scheduleFailedKey turns any other reason into "invalid".
 */
const FAILURES = new Set(['missed', 'blocked', 'frozen', 'encrypted', 'disabled', 'late']);

export const scheduleFailedKey = (reason: string) =>
  keyIn('shared.schedule.failed', FAILURES.has(reason) ? reason : 'invalid');

/**
 * Refusal codes and failure reasons use different words for the same cause, so "group_frozen"
 * borrows the text of "frozen" and "e2ee_required" that of "encrypted".
 */
const ERROR_KEYS = new Map<string, TextKey>([
  ['schedule_limit', 'shared.schedule.error.limit'],
  ['e2ee_required', scheduleFailedKey('encrypted')],
  ['blocked', scheduleFailedKey('blocked')],
  ['group_frozen', scheduleFailedKey('frozen')],
  ['not_found', 'shared.schedule.error.gone'],
  ['conflict', 'shared.schedule.error.gone'],
]);

/**
 * NotSynced is tested first and has its own text. An error without a code, or with a code not in
 * the map, gets the generic one.
 */
export const scheduleErrorKey = (error?: unknown) =>
  error instanceof NotSynced
    ? 'shared.chat.stillSyncing'
    : (ERROR_KEYS.get(refusalOf(error).code ?? '') ?? 'shared.schedule.error.generic');
