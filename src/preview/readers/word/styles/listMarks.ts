/** Counts list items in reading order and writes their marks: "2.1.", "iv)", "•". */
import { clampOrMin } from '#/preview/readers/office/values';
import type { ListLevel, WordNumbering } from './readNumbering';

export interface ListMarks {
  /** The mark of the next item. Every call advances the count. */
  mark(numId: string, level: number): string;
  levelOf(numId: string, level: number): ListLevel | undefined;
}

const MAX_MARK = 50;
const MAX_LETTERS = 5;
const BULLET = '•';
/** Bullets that are characters of a symbol font, and the "o" of a monospaced one. */
const BULLETS = new Map(Object.entries({ '\uf0a7': '▪', '\uf0d8': '➢', '\uf0fc': '✓', o: '○' }));
// biome-ignore format: a value table reads better in a row
const ROMAN = Object.entries({
  m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1,
});

export function listMarks(lists: WordNumbering['lists'], nums: WordNumbering['nums']): ListMarks {
  // Instances of one abstract list continue one count.
  const countersByList = new Map<string, number[]>();
  const started = new Set<string>();

  function levelOf(numId: string, level: number): ListLevel | undefined {
    const instance = nums.get(numId);
    return instance && (instance.levels.get(level) ?? lists.get(instance.list)?.levels.get(level));
  }

  function mark(numId: string, level: number): string {
    const instance = nums.get(numId);
    if (!instance) return BULLET;
    const counters = countersByList.get(instance.list) ?? [];
    countersByList.set(instance.list, counters);
    if (!started.has(numId)) for (const [at, start] of instance.starts) counters[at] = start - 1;
    started.add(numId);
    const { format = 'bullet', text, start = 1, legal } = levelOf(numId, level) ?? {};
    counters[level] = (counters[level] ?? start - 1) + 1;
    counters.length = level + 1;
    if (format === 'bullet') return bulletMark(text);
    const template = text ?? (format === 'none' ? '' : `%${level + 1}.`);
    const filled = template.slice(0, MAX_MARK).replace(/%([1-9])/g, (_, digit: string) => {
      const at = Number(digit) - 1;
      const shown = levelOf(numId, at);
      return numberText(counters[at] ?? shown?.start ?? 1, legal ? 'decimal' : shown?.format);
    });
    return filled.slice(0, MAX_MARK);
  }

  return { mark, levelOf };
}

function bulletMark(text = ''): string {
  const glyph = text.slice(0, MAX_MARK);
  return (
    BULLETS.get(glyph) ?? (!glyph || /[\ue000-\uf8ff]/.test(glyph) ? BULLET : glyph.slice(0, 4))
  );
}

function numberText(count: number, format?: string): string {
  if (format === 'lowerLetter') return letters(count);
  if (format === 'upperLetter') return letters(count).toUpperCase();
  if (format === 'lowerRoman') return roman(count);
  if (format === 'upperRoman') return roman(count).toUpperCase();
  return String(count).padStart(format === 'decimalZero' ? 2 : 1, '0');
}

/** After "z" come "aa", "bb" and so on. */
function letters(count: number): string {
  const index = Math.max(count, 1) - 1;
  const times = Math.min(Math.floor(index / 26) + 1, MAX_LETTERS);
  return String.fromCharCode(0x61 + (index % 26)).repeat(times);
}

function roman(count: number): string {
  let rest = clampOrMin(count, 0, 3999);
  let text = '';
  for (const [digits, value] of ROMAN) for (; rest >= value; rest -= value) text += digits;
  return text;
}
