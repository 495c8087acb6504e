/**
 * Toggles formatting on the selected part of a draft. Markers are placed directly around the words,
 * because the parser ignores markers next to white space.
 */
import { clamp } from '#/base/clamp';

export const FORMATS = ['bold', 'italic', 'strike', 'code', 'quote'] as const;
export type TextFormat = (typeof FORMATS)[number];

/** The new draft with its new selection. */
export interface TextEdit {
  text: string;
  start: number;
  end: number;
}

const MARKS = { bold: '**', italic: '_', strike: '~~', code: '`' } as const;
const FENCE = '```';

export function formatText(text: string, from: number, to: number, format: TextFormat): TextEdit {
  const start = clamp(from, 0, text.length);
  const end = clamp(to, start, text.length);
  return format === 'quote' ? quote(text, start, end) : mark(text, start, end, format);
}

/** Replaces a range with `inner` and selects it. The text added around it is not selected. */
function replace(text: string, from: number, to: number, inner: string, before = '', after = '') {
  const start = from + before.length;
  return {
    text: text.slice(0, from) + before + inner + after + text.slice(to),
    start,
    end: start + inner.length,
  };
}

function quote(text: string, start: number, end: number): TextEdit {
  const from = text.slice(0, start).lastIndexOf('\n') + 1;
  const endsBehindLine = end > start && text[end - 1] === '\n';
  const lineEnd = text.indexOf('\n', endsBehindLine ? end - 1 : end);
  const to = lineEnd < 0 ? text.length : lineEnd;
  const lines = text.slice(from, to).split('\n');
  const isQuoted = lines.every((line) => line.startsWith('>'));
  const changed = lines.map((line) => (isQuoted ? line.replace(/^> ?/, '') : `> ${line}`));
  return replace(text, from, to, changed.join('\n'));
}

const isBlank = (character: string | undefined) => character !== undefined && !character.trim();
const isWord = (character: string | undefined) => /[\p{L}\p{N}]/u.test(character ?? '');

function mark(text: string, from: number, to: number, format: keyof typeof MARKS): TextEdit {
  let start = from;
  let end = to;
  while (start < end && isBlank(text[start])) start++;
  while (end > start && isBlank(text[end - 1])) end--;
  if (start === end) return { text, start, end };
  if (format === 'italic') {
    while (start > 0 && isWord(text[start - 1])) start--;
    while (isWord(text[end])) end++;
  }
  const sign = MARKS[format];
  const selected = text.slice(start, end);
  if (text.slice(0, start).endsWith(sign) && text.startsWith(sign, end)) {
    return replace(text, start - sign.length, end + sign.length, selected);
  }
  const isMarked = selected.startsWith(sign) && selected.endsWith(sign);
  if (isMarked && selected.length > 2 * sign.length) {
    return replace(text, start, end, selected.slice(sign.length, -sign.length));
  }
  if (!selected.includes('\n')) return replace(text, start, end, selected, sign, sign);
  if (format === 'code') return fence(text, start, end);
  const lines = selected.split('\n').map((line) => markLine(line, sign));
  return replace(text, start, end, lines.join('\n'));
}

/** Emphasis can't span lines, so each line gets its own markers. */
function markLine(line: string, sign: string): string {
  const words = line.trim();
  return words ? line.replace(words, () => sign + words + sign) : line;
}

function fence(text: string, start: number, end: number): TextEdit {
  const needsLineBefore = start > 0 && text[start - 1] !== '\n';
  const needsLineAfter = end < text.length && text[end] !== '\n';
  return replace(
    text,
    start,
    end,
    text.slice(start, end),
    `${needsLineBefore ? '\n' : ''}${FENCE}\n`,
    `\n${FENCE}${needsLineAfter ? '\n' : ''}`,
  );
}
