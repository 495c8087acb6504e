/** Reads entrants from typed text or a CSV file, and masks names that members shouldn't see whole. */
import { LIMITS } from '#/spaces/core/ops/limits';
import { firstCodePoints } from '#/spaces/core/values/texts';

const HEADER = /^(name|nama|names|peserta)$/i;

/**
 * A quoted cell runs to the next quote, so separators inside it stay in the name.
 */
function firstCell(line: string): string {
  const cell = line.startsWith('"') ? line.slice(1).split('"', 1) : line.split(/[,;\t]/, 1);
  return cell[0]!.trim();
}

export function parseNames(text: string): string[] {
  // Trimming also removes a byte-order mark.
  return text
    .split(/\r\n|\r|\n/)
    .map((line) => firstCell(line.trim()))
    .filter((name, index) => name && !(index === 0 && HEADER.test(name)))
    .map((name) => firstCodePoints(name, LIMITS.entrantName));
}

export function maskName(given: string): string {
  const name = given.trim();
  const at = name.indexOf('@');
  if (at > 0 && !name.includes(' '))
    return `${firstCodePoints(name.slice(0, at), 2)}***${name.slice(at)}`;

  const digits = name.replace(/\D/g, '').length;
  if (digits >= 7 && /^[+\d\s().-]+$/.test(name)) {
    let seen = 0;
    // Keeps the first four and last two digits and all separators. Of the 12 digits in "+62
    // 812-3456-789" the fifth to tenth are hidden: "+62 81*-****-*89".
    return name.replace(/\d/g, (digit) => (++seen <= 4 || seen > digits - 2 ? digit : '*'));
  }
  const [first, ...others] = name.split(/\s+/);
  // The first word stays whole and the others shrink to an initial, so a single word is unchanged.
  return [first, ...others.map((word) => `${firstCodePoints(word, 1)}.`)].join(' ');
}
