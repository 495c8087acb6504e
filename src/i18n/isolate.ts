/**
 * Keeps the reading direction of foreign text, such as a name, from affecting the sentence around
 * it. Only for display: the marks that it adds must not be stored or sent.
 */

const AFFECTS_DIRECTION =
  /[\u0590-\u08ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
/** A paragraph break ends every isolate, so each line needs its own. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these controls separate paragraphs.
const LINE = /[^\n\r\u001c-\u001e\u0085\u2029]+/g;
const ISOLATE_MARKS = /[\u2066-\u2069]/g;

/** Browsers take a text's direction from its first letter, even one inside an isolate. */
const LEFT_TO_RIGHT = '\u200e';
const OPEN = '\u2068';
const CLOSE = '\u2069';

/** Whether the text holds right-to-left letters or direction controls. */
export const affectsDirection = (text: string): boolean => AFFECTS_DIRECTION.test(text);

/** Text without right-to-left letters and direction controls is returned unchanged. */
export const isolate = (text: string): string =>
  affectsDirection(text) ? text.replace(LINE, isolateLine) : text;

/** The line's own unpaired marks get partners, or they would close our isolate or keep it open. */
function isolateLine(line: string): string {
  let unclosed = 0;
  let unopened = 0;
  for (const mark of line.match(ISOLATE_MARKS) ?? []) {
    if (mark !== CLOSE) unclosed++;
    else if (unclosed > 0) unclosed--;
    else unopened++;
  }
  return LEFT_TO_RIGHT + OPEN.repeat(unopened + 1) + line + CLOSE.repeat(unclosed + 1);
}
