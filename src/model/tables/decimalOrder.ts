/** Compares decimal numbers written as text exactly, also those with more digits than a number holds. */
interface Decimal {
  sign: -1 | 0 | 1;
  /** Without zeros at either end. */
  digits: string;
  /** The value is 0.digits times ten to this power. */
  magnitude: bigint;
}

const DECIMAL = /^(-?)(\d*)(?:\.(\d*))?(?:e([+-]?\d+))?$/i;
const ZERO: Decimal = { sign: 0, digits: '', magnitude: 0n };

/** Anything that is no decimal number counts as zero. */
export function readDecimal(text: string): Decimal {
  const match = DECIMAL.exec(text);
  if (!match) return ZERO;
  const [, minus, whole = '', fraction = '', exponent = '0'] = match;
  const all = whole + fraction;
  let start = 0;
  let end = all.length;
  while (all[start] === '0') start++;
  while (end > start && all[end - 1] === '0') end--;
  if (start === end) return ZERO;
  return {
    sign: minus ? -1 : 1,
    digits: all.slice(start, end),
    magnitude: BigInt(exponent) + BigInt(whole.length - start),
  };
}

export function compareDecimals(a: Decimal, b: Decimal): number {
  if (a.sign !== b.sign) return a.sign - b.sign;
  const larger = a.magnitude === b.magnitude ? a.digits > b.digits : a.magnitude > b.magnitude;
  const isEqual = a.magnitude === b.magnitude && a.digits === b.digits;
  return isEqual ? 0 : larger ? a.sign : -a.sign;
}
