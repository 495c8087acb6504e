/*
 * Successive calls on one in-memory store show which names `rememberNames` keeps, replaces and
 * writes.
 */
import { expect, test } from 'vitest';
import { memoryMeta } from '#test/memoryMeta';
import { rememberNames } from './memberNames';

test('a name outlasts the membership, follows a change, and is written once', async () => {
  const store = memoryMeta();
  const [ani, budi] = ['ani', 'budi'].map((userId) => ({ userId, name: userId.toUpperCase() }));
  await rememberNames(store, 's1', [ani!, budi!]);
  await rememberNames(store, 's1', [ani!, { ...budi!, name: '' }]);
  // The empty name didn't erase BUDI, and calls that change nothing don't write.
  expect([await rememberNames(store, 's1', []), store.writes]).toEqual([[ani, budi], 1]);
  const renamed = { ...ani!, name: 'Ani S.' };
  // A changed name is removed and added again at the end.
  expect(await rememberNames(store, 's1', [renamed])).toEqual([budi, renamed]);
  expect(await rememberNames(store, 's2', [])).toEqual([]);
});
