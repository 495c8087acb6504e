/** Validates, filters and sorts the announcements of the server's operator. */
import { asRecord, parseList } from '#/base/json';
import type { Announcement } from '#/net/types';

export const ANNOUNCEMENTS_EVERY_MS = 600_000;
export const ANNOUNCEMENTS_MIN_GAP_MS = 60_000;
const MAX_CLOSED = 50;

function isAnnouncement(value: unknown): value is Announcement {
  const { id, text, createdAt, expiresAt } = asRecord(value);
  return [id, text, createdAt, expiresAt].every((member) => typeof member === 'string');
}

export const readAnnouncements = (value: unknown): Announcement[] =>
  Array.isArray(value) ? value.filter(isAnnouncement) : [];

function byWeightThenAge(a: Announcement, b: Announcement): number {
  const weight = Number(b.important === true) - Number(a.important === true);
  // Times that can't be read leave the order as it is.
  return weight || Date.parse(b.createdAt) - Date.parse(a.createdAt) || 0;
}

export const visibleAnnouncements = (
  announcements: Announcement[],
  closed: string[],
  now: number,
): Announcement[] =>
  announcements
    .filter(({ id, expiresAt }) => !closed.includes(id) && Date.parse(expiresAt) > now)
    .sort(byWeightThenAge);

/** Keeps only the dismissed ids that the server still lists. */
export const keptClosed = (closed: string[], announcements: Announcement[]): string[] =>
  closed.filter((id) => announcements.some((announcement) => announcement.id === id));

export function parseClosed(stored: string | null): string[] {
  const ids = parseList(stored).filter((id) => typeof id === 'string');
  return ids.slice(0, MAX_CLOSED);
}
