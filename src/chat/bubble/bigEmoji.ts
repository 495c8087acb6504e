/** A message of up to three emoji and nothing else is shown large and without a bubble. */

const MAX_EMOJI = 3;
/** In multiples of the text size, for one, two and three emoji. */
const SCALES = [3, 2.5, 2.1];

const FLAG = '[\\u{1F1E6}-\\u{1F1FF}]{2}';
const KEYCAP = '[0-9#*]\\uFE0F?\\u20E3';
const MODIFIERS = '[\\uFE0F\\u{1F3FB}-\\u{1F3FF}]';
const TAGS = '[\\u{E0020}-\\u{E007F}]*';
// Characters like "©" are emoji only when a variation selector or a skin tone follows.
const PICTURE = `(?:\\p{Emoji_Presentation}|\\p{Extended_Pictographic}(?=${MODIFIERS}))${MODIFIERS}*${TAGS}`;
const JOINED = `(?:\\u200D\\p{Extended_Pictographic}${MODIFIERS}*)*`;
const EMOJI = new RegExp(`\\s*(?:${FLAG}|${KEYCAP}|${PICTURE}${JOINED})`, 'uy');

/** The number of emoji, or 0 when the text is not shown as big emoji. */
export function bigEmojiCount(text: string): number {
  const end = text.trimEnd().length;
  EMOJI.lastIndex = 0;
  for (let count = 0; count <= MAX_EMOJI; count++) {
    if (EMOJI.lastIndex >= end) return count;
    if (!EMOJI.test(text)) return 0;
  }
  return 0;
}

export const bigEmojiPx = (count: number, textPx: number) =>
  Math.round(textPx * (SCALES[count - 1] ?? 1));
