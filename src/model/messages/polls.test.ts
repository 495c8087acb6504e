/*
 * Checks the pure poll rules with plain values and sample rows.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { chat, message } from '#test/sampleRows';
import { canCreatePoll, pollIds, pollPercent, withVote } from './polls';

test('voting rules, percentages and error texts of polls', () => {
  expect(withVote({ mine: [3, 1], multiple: true }, 0)).toEqual([0, 1, 3]);
  expect(withVote({ mine: [3, 1], multiple: true }, 1)).toEqual([3]);
  expect(withVote({ mine: [3], multiple: false }, 0)).toEqual([0]);
  // One of eight is 12.5 and rounds up to 13; more votes than voters stop at 100, and no voters
  // give 0.
  const shares = [pollPercent(1, 3), pollPercent(1, 8), pollPercent(2, 1), pollPercent(1, 0)];
  expect(shares).toEqual([33, 13, 100, 0]);
  const sent = Array.from({ length: 60 }, (_, i) => message(`${i}`, { kind: 'poll' }));
  const waiting = message('x', { kind: 'poll', seq: undefined });
  // The poll without a seq is dropped before the newest 50 are taken, so ids 10 to 59 remain.
  expect(pollIds([...sent, waiting])).toEqual(sent.slice(10).map(({ id }) => id));
  expect(canCreatePoll(chat())).toBe(true);
  for (const no of [{ type: 'channel' }, { blocked: true }, { frozen: true }, { removed: true }]) {
    expect(canCreatePoll(chat(no as Partial<ChatRow>))).toBe(false);
  }
});
