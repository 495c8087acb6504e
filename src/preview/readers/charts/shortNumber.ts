/** The short form of a number for ticks, tips and labels: "1.2K", "1,2 rb", "12.5%". */
import { separatorsOf } from '#/preview/readers/formats/separators';
import { round1 } from './chartDrawing';

const SUFFIXES = ['', 'K', 'M', 'B', 'T'];
/**
 * The Indonesian suffixes carry their own leading space because the suffix is appended directly.
 * Both lists must hold one entry per power of 1000, so index 3 is "B" in one and " M" in the
 * other.
 */
const INDONESIAN_SUFFIXES = ['', ' rb', ' jt', ' M', ' T'];

export function shortNumber(value: number, locale: string, percent = false): string {
  const written = (number: number) => String(number).replace('.', separatorsOf(locale).decimal);
  if (percent) return `${written(round1(value * 100))}%`;
  // Keeps two significant digits, so 0.01234 becomes 0.012.
  if (Math.abs(value) < 0.1) return written(Number(value.toPrecision(2)));
  const suffixes = locale.startsWith('id') ? INDONESIAN_SUFFIXES : SUFFIXES;
  let scaled = value;
  let step = 0;
  // Stops at the last suffix, so 5e15 stays 5000 with "T".
  for (; Math.abs(scaled) >= 1000 && step < suffixes.length - 1; step++) scaled /= 1000;
  return written(round1(scaled)) + suffixes[step];
}
