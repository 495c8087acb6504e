/*
 * Steps the one shared speed four times from its initial 1; after 2 the index runs past the list
 * and falls back to 1.
 */
import { expect, test } from 'vitest';
import { nextVoiceSpeed, voiceSpeed } from './voiceSpeed';

test('the speed cycles through its values', () => {
  const speeds = [1, 2, 3, 4].map(() => {
    nextVoiceSpeed();
    return voiceSpeed();
  });
  expect(speeds).toEqual([1.5, 2, 1, 1.5]);
});
