/** The body of a poll message. The votes are kept on the server. */

import type { PollSpec } from '#/model/records';
import { cleanLine } from '#/model/text/cleanText';
import { bodyMarker, readBody, writeBody } from './markerBody';

export const POLL_MARKER = bodyMarker('qm-poll');

export const MIN_POLL_OPTIONS = 2;
export const MAX_POLL_OPTIONS = 10;
export const MAX_POLL_QUESTION = 200;
export const MAX_POLL_OPTION = 80;

const isOptionCount = (count: number) => count >= MIN_POLL_OPTIONS && count <= MAX_POLL_OPTIONS;

export function encodePoll(poll: PollSpec): string | undefined {
  const question = cleanLine(poll.question, MAX_POLL_QUESTION);
  // Blank options are dropped before counting: "Rice", " ", "Soup" makes a valid poll of two.
  const options = poll.options.map((o) => cleanLine(o, MAX_POLL_OPTION)).filter(Boolean);
  // Options that differ only in case count as the same, so "Yes" and "yes" are refused.
  const distinct = new Set(options.map((option) => option.toLowerCase()));
  if (!question || !isOptionCount(options.length) || distinct.size < options.length) {
    return undefined;
  }
  return writeBody(POLL_MARKER, { q: question, o: options, ...(poll.multiple && { m: true }) });
}

export function decodePoll(body: string): PollSpec | undefined {
  const record = readBody(POLL_MARKER, body);
  if (!record || typeof record.q !== 'string' || !Array.isArray(record.o)) return undefined;
  // The count is checked before cleaning, so an oversized list is refused without walking through
  // it.
  if (!isOptionCount(record.o.length)) return undefined;
  const question = cleanLine(record.q, MAX_POLL_QUESTION);
  const options = record.o.map((option: unknown) =>
    typeof option === 'string' ? cleanLine(option, MAX_POLL_OPTION) : '',
  );
  // A blank option rejects the whole poll here, since dropping it would shift the positions of
  // those after it. Options that differ only in case are accepted, unlike in encodePoll.
  if (!question || !options.every(Boolean)) return undefined;
  return { question, options, multiple: record.m === true };
}
