/** Works out from one section of a number format code how its numbers are written. */
interface Token {
  text: string;
  /** One of 0 # ? . , */
  isPlaceholder?: boolean;
  /** Not quoted or escaped. Only a bare "%" or "E" is an operator. */
  isBare?: boolean;
}

/** The literal texts around the digits, and how often the number is multiplied by 100. */
interface Affixes {
  before: string;
  after: string;
  percents: number;
}

export interface PlainForm extends Affixes {
  kind: 'plain';
  /** How often the number is divided by 1000. */
  thousands: number;
  decimals: number;
  minDecimals: number;
  minDigits: number;
  isGrouped: boolean;
}

/** Digits are filled into a pattern with literals in it, such as a phone number. */
export interface FilledForm extends Affixes {
  kind: 'filled';
  run: Token[];
}

export type NumberForm =
  | { kind: 'text'; text: string }
  | ({ kind: 'scientific'; decimals: number } & Affixes)
  | FilledForm
  | PlainForm;

const MAX_DECIMALS = 10;
const MAX_PADDED_DIGITS = 30;
const PIECE = /"[^"]*"|\[[^\]]*\]|[\\_*].?|./gs;

function tokenOf(piece: string): Token | [] {
  const [first] = piece;
  if (first === '"') return { text: piece.slice(1, -1) };
  if (first === '\\') return { text: piece.slice(1) };
  if (first === '_' || piece === '* ') return { text: ' ' };
  if (first === '*') return [];
  if (first === '[') {
    const currency = /^\[\$([^\]-]+)/.exec(piece)?.[1];
    return currency ? { text: currency } : [];
  }
  return '0#?.,'.includes(piece)
    ? { text: piece, isPlaceholder: true }
    : { text: piece, isBare: true };
}

export const isDigit = ({ text, isPlaceholder }: Token) =>
  isPlaceholder === true && text !== '.' && text !== ',';
const isPoint = (token?: Token) => token?.isPlaceholder === true && token.text === '.';
const textOf = (tokens: Token[]) => tokens.map(({ text }) => text).join('');
const literals = (tokens: Token[]) => textOf(tokens.filter((token) => !token.isPlaceholder));
const zerosIn = (pattern: string) => pattern.split('0').length - 1;

/** Undefined for a section that can't be rendered. */
export function numberFormOf(section: string): NumberForm | undefined {
  const tokens = (section.match(PIECE) ?? []).flatMap(tokenOf);
  const firstDigit = tokens.findIndex(isDigit);
  if (firstDigit < 0) return { kind: 'text', text: literals(tokens) };
  // In ".00" the point belongs to the digits; without it 0.5 would show as "01".
  const start = isPoint(tokens[firstDigit - 1]) ? firstDigit - 1 : firstDigit;
  const end = tokens.findLastIndex((token) => token.isPlaceholder) + 1;
  const affixes = {
    before: literals(tokens.slice(0, start)),
    after: literals(tokens.slice(end)),
    percents: tokens.filter(({ text, isBare }) => isBare && text === '%').length,
  };
  const exponent = tokens.findIndex(
    ({ text, isBare }, at) => at > start && isBare && /e/i.test(text),
  );
  if (exponent >= 0) {
    const point = tokens.findIndex(isPoint);
    const decimals = point < 0 ? 0 : tokens.slice(point, exponent).filter(isDigit).length;
    return { kind: 'scientific', ...affixes, decimals: Math.min(decimals, MAX_DECIMALS) };
  }
  const run = tokens.slice(start, end);
  if (run.every((token) => token.isPlaceholder)) return plainForm(textOf(run), affixes);
  return run.some(({ text }) => text === '/') ? undefined : { kind: 'filled', ...affixes, run };
}

function plainForm(run: string, affixes: Affixes): PlainForm {
  const pattern = run.replace(/,+$/, '');
  const [integer = '', ...rest] = pattern.split('.');
  const fraction = rest.join('').replaceAll(',', '');
  return {
    kind: 'plain',
    ...affixes,
    thousands: run.length - pattern.length,
    decimals: Math.min(fraction.length, MAX_DECIMALS),
    minDecimals: zerosIn(fraction),
    minDigits: Math.min(zerosIn(integer), MAX_PADDED_DIGITS),
    isGrouped: integer.includes(','),
  };
}
