/** The rows of the calls tab and of the new-call picker. */

import type { ChatId } from '#/base/ids';
import { daysAgo } from '#/base/time';
import type { CallLayout } from '#/calls/types';
import { formatClock, formatDay } from '#/i18n/formats';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { callHistory } from '#/model/demo/demoChats';
import { demoDay } from '#/model/demo/demoLabels';
import { nameHas } from '#/model/people/nameHas';
import type { ChatRow, PhotoRef } from '#/model/records';
import type { CallLogEntry, CallMode } from '#/net/records';
import { findCallChat } from './callKinds';

/** Holds all that its row shows, so that only a changed row renders again. */
export interface CallLogRow {
  id: string;
  name: string;
  hue: number;
  photo?: PhotoRef;
  /** Absent if the user has no chat for the call. */
  chatId?: ChatId;
  group: boolean;
  mode: CallMode;
  /**
   * `missed` takes the place of the direction, so such a row no longer tells in from out.
   */
  dir: 'in' | 'out' | 'missed';
  /** Shown as a failure. */
  bad: boolean;
  /** The outcome and the time. */
  label: string;
  duration?: string;
}

const DEFAULT_HUE = 250;

/**
 * An answered call has no entry, so its label is only the time. An unknown outcome is treated the
 * same way and isn't marked as bad.
 */
const OUTCOMES = new Map<string, { key: TextKey; bad: boolean }>([
  ['missed', { key: 'shared.callLog.missed', bad: true }],
  ['declined', { key: 'shared.callLog.declined', bad: true }],
  ['no_answer', { key: 'shared.callLog.noAnswer', bad: false }],
  ['cancelled', { key: 'shared.callLog.cancelled', bad: false }],
  ['failed', { key: 'shared.callLog.failed', bad: true }],
]);

/**
 * The minutes are what is left after full hours: 3725 seconds give 1 hour and 62 % 60 = 2 minutes,
 * and the seconds are left out. 61 seconds give 1 minute and 1 second.
 */
export function callDuration(seconds: number): string {
  const [h, m, s] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  if (h > 0) return t('shared.callLog.durHm', { h, m });
  return m > 0 ? t('shared.callLog.durMs', { m, s }) : t('shared.callLog.durS', { s });
}

function startText(start: Date, now: Date): string {
  // An unreadable date gives an empty text, which the label then leaves out together with its
  // separator.
  if (Number.isNaN(start.getTime())) return '';
  const time = formatClock(start);
  const daysBack = daysAgo(start, now);
  if (daysBack === 0) return time;
  return daysBack === 1 ? t('shared.callLog.yesterdayAt', { time }) : `${formatDay(start)} ${time}`;
}

/**
 * An empty name counts as missing, and a call without peers gets the general text, because joining
 * no names gives an empty string.
 */
const peerNames = ({ peers }: CallLogEntry) =>
  peers.map(({ name }) => name || t('shared.callLog.unknownUser')).join(', ') ||
  t('shared.callLog.call');

export function callLogRows(
  entries: readonly CallLogEntry[],
  chats: readonly ChatRow[],
  now = new Date(),
): CallLogRow[] {
  return entries.map((entry) => {
    // The entry itself brings `group` and, if it has one, `conversationId`; only the peers must be
    // turned into ids.
    const chat = findCallChat(chats, { ...entry, peerIds: entry.peers.map(({ id }) => id) });
    const outcome = OUTCOMES.get(entry.outcome);
    // A length stored with another outcome is ignored: a missed call with 9 seconds shows no
    // duration.
    const hasDuration = entry.outcome === 'answered' && entry.durationSec > 0;
    return {
      id: entry.callId,
      name: chat?.name ?? peerNames(entry),
      hue: chat?.hue ?? DEFAULT_HUE,
      photo: chat?.photo,
      chatId: chat?.id,
      group: entry.group,
      mode: entry.mode,
      dir: entry.outcome === 'missed' ? 'missed' : entry.dir,
      bad: outcome?.bad ?? false,
      label: [outcome && t(outcome.key), startText(new Date(entry.startedAt), now)]
        .filter(Boolean)
        .join(' · '),
      duration: hasDuration ? callDuration(entry.durationSec) : undefined,
    };
  });
}

/**
 * A demo call whose chat isn't in the list gives an empty array, so `flatMap` drops its row.
 */
export const demoLogRows = (chats: readonly ChatRow[]): CallLogRow[] =>
  callHistory.flatMap(({ day, time, seconds, ...call }) => {
    const chat = chats.find(({ id }) => id === call.chatId);
    if (!chat) return [];
    const { name, hue, photo, type } = chat;
    // The call's own fields come first, so the values worked out below win over fields of the same
    // name.
    return {
      ...call,
      name,
      hue,
      photo,
      group: type === 'group',
      bad: call.dir === 'missed',
      label: `${demoDay(day)}, ${time}`,
      duration: seconds ? callDuration(seconds) : undefined,
    };
  });

export const callableChats = (chats: readonly ChatRow[]): ChatRow[] =>
  chats.filter(({ type, removed }) => type !== 'channel' && !removed);

export function callPickerRows(
  chats: readonly ChatRow[],
  query: string,
  locale: string,
): ChatRow[] {
  // `compare` is bound to its collator, so it works without it. One collator serves the whole
  // sort.
  const { compare } = new Intl.Collator(locale);
  // Filtering makes a new array, so the sort doesn't reorder the caller's chats.
  return callableChats(chats)
    .filter(nameHas(query))
    .sort((one, other) => compare(one.name, other.name));
}

export function callPickerStart(
  chat: ChatRow,
  video: boolean,
): { mode: CallLayout; video: boolean } {
  // A group keeps the mode `group` even with video, so `video` is passed on separately to say
  // whether the camera is wanted.
  return { mode: chat.type === 'group' ? 'group' : video ? 'video' : 'voice', video };
}
