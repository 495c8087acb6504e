/*
 * Checks how group members are split into read and unread, and when that information is offered.
 */
import { expect, test } from 'vitest';
import { registerPeople } from '#/model/people/people';
import { chat, message } from '#test/sampleRows';
import { canShowInfo, readersOf } from './readers';

test('who has read a message follows from read marks and skipped ranges', () => {
  registerPeople(
    [
      { userId: 't1', name: 'Zoe' },
      { userId: 't2', name: 'ann' },
    ],
    'me',
  );
  const group = chat({
    type: 'group',
    reads: [
      { id: 't1', seq: 5 },
      { id: 't2', seq: 9 },
      { id: 't3', seq: 9, unseen: [[5, 6]] },
    ],
  });
  // A mark equal to the seq counts as read, so t1 is in. t3 reached 9 but skipped 5 to 6. Sorting
  // by collator puts "ann" before "Zoe", which plain string order would not.
  expect(readersOf(group, 5)).toEqual({
    read: [
      { id: 't2', name: 'ann' },
      { id: 't1', name: 'Zoe' },
    ],
    unread: [{ id: 't3', name: '' }],
  });
  const own = message('1', { from: 'me' });
  expect(canShowInfo(group, own)).toBe(true);
  expect(canShowInfo(group, { ...own, seq: undefined })).toBe(false);
  expect(canShowInfo(group, message('1'))).toBe(false);
  expect(canShowInfo({ ...group, reads: [] }, own)).toBe(false);
});
