/**
 * Checks a JSON text and writes it again, indented or without spaces. Strings and numbers are
 * copied as written, so that nobody reads a value that the sender didn't write.
 */
import {
  type FormatMode,
  type FormatResult,
  type FormattingBuffer,
  faultAt,
  formattingBuffer,
} from './formattingBuffer';

const MAX_NESTING = 200;
const QUOTE = 34;
const BACKSLASH = 92;
const FIRST_PRINTABLE = 32;

const SPACE = /[ \t\n\r]*/y;
const ESCAPE = /\\(?:["\\/bfnrt]|u[\dA-Fa-f]{4})/y;
const NUMBER = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
const WORD = /true|false|null/y;

interface Scan {
  text: string;
  at: number;
  isPretty: boolean;
  output: FormattingBuffer;
  /** The closing brackets of the open objects and arrays, innermost last. */
  closers: string[];
}

export function formatJson(text: string, mode: FormatMode): FormatResult {
  const isPretty = mode === 'pretty';
  const scan: Scan = { text, at: 0, isPretty, output: formattingBuffer(isPretty), closers: [] };
  for (;;) {
    const value = readValue(scan);
    if (!value) return faultAt(text, scan.at);
    if (value === 'opened') continue;
    const end = readEnd(scan);
    if (!end) return faultAt(text, scan.at);
    if (end === 'end') return scan.output.result(text);
  }
}

/** Reads a whole value, or the opening of an object or array. Undefined on a syntax error. */
function readValue(scan: Scan): 'whole' | 'opened' | undefined {
  skipSpace(scan);
  const opener = scan.text[scan.at]!;
  const closer = opener === '{' ? '}' : opener === '[' ? ']' : '';
  if (!closer) return copyTo(scan, afterScalar(scan.text, scan.at)) ? 'whole' : undefined;
  scan.at++;
  skipSpace(scan);
  if (scan.text[scan.at] === closer) {
    scan.at++;
    scan.output.append(opener + closer);
    return 'whole';
  }
  if (scan.closers.length === MAX_NESTING) return undefined;
  scan.output.append(opener);
  scan.closers.push(closer);
  return beginMember(scan) ? 'opened' : undefined;
}

/** Reads closing brackets up to the next value or the end. Undefined on a syntax error. */
function readEnd(scan: Scan): 'next' | 'end' | undefined {
  for (;;) {
    skipSpace(scan);
    const character = scan.text[scan.at];
    const closer = scan.closers.at(-1);
    if (!closer) return character === undefined ? 'end' : undefined;
    if (character !== ',' && character !== closer) return undefined;
    scan.at++;
    if (character === ',') {
      scan.output.append(',');
      return beginMember(scan) ? 'next' : undefined;
    }
    scan.closers.pop();
    newLine(scan);
    scan.output.append(closer);
  }
}

/** In an object the key is read too. */
function beginMember(scan: Scan): boolean {
  newLine(scan);
  if (scan.closers.at(-1) === ']') return true;
  skipSpace(scan);
  if (!copyTo(scan, afterString(scan.text, scan.at))) return false;
  skipSpace(scan);
  if (scan.text[scan.at] !== ':') return false;
  scan.at++;
  scan.output.append(scan.isPretty ? ': ' : ':');
  return true;
}

function newLine({ isPretty, output, closers }: Scan) {
  if (isPretty) output.append(`\n${'  '.repeat(closers.length)}`);
}

function skipSpace(scan: Scan) {
  scan.at = after(SPACE, scan.text, scan.at);
}

function copyTo(scan: Scan, end: number): boolean {
  if (end < 0) return false;
  scan.output.append(scan.text.slice(scan.at, end));
  scan.at = end;
  return true;
}

/** The index after the match at `at`, or -1. */
function after(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

function afterScalar(text: string, at: number): number {
  const first = text[at];
  if (first === '"') return afterString(text, at);
  return after(first === 't' || first === 'f' || first === 'n' ? WORD : NUMBER, text, at);
}

/** Scans character by character, because a regular expression overflows on very long strings. */
function afterString(text: string, from: number): number {
  if (text[from] !== '"') return -1;
  let at = from + 1;
  while (at >= 0 && at < text.length) {
    const code = text.charCodeAt(at);
    if (code === QUOTE) return at + 1;
    if (code < FIRST_PRINTABLE) return -1;
    at = code === BACKSLASH ? after(ESCAPE, text, at) : at + 1;
  }
  return -1;
}
