/*
 * Checks which texts count as one to three big emoji, and that anything else in them gives 0.
 */
import { expect, test } from 'vitest';
import { bigEmojiCount } from './bigEmoji';

test.each([
  ['👍', 1],
  [' 👍🏽 \n', 1],
  ['❤️🔥', 2],
  ['👨‍👩‍👧‍👦 🇮🇩 5️⃣', 3],
  ['❤️‍🔥🏴󠁧󠁢󠁥󠁮󠁧󠁿🏳️‍🌈', 3],
  ['👍👍👍👍', 0],
  ['👍 ok', 0],
  ['ok 👍', 0],
  ['5', 0],
  ['©', 0],
  ['', 0],
  ['   ', 0],
])('%j holds %i big emoji', (text, count) => {
  expect(bigEmojiCount(text)).toBe(count);
});
