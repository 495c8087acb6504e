/** Whether a place in a text touches a word: a letter or digit of any script, or "_". */
const WORD = /[\p{L}\p{N}_]/u;

export function wordAt(text: string, index: number): boolean {
  const code = text.codePointAt(index);
  return code !== undefined && WORD.test(String.fromCodePoint(code));
}

export function wordBefore(text: string, index: number): boolean {
  if (index <= 0) return false;
  const unit = text.charCodeAt(index - 1);
  const isSecondHalf = unit >= 0xdc00 && unit <= 0xdfff && index > 1;
  return wordAt(text, isSecondHalf ? index - 2 : index - 1);
}
