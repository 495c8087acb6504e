/** Money is a whole number of minor units of its currency, never a fraction. */

/** The largest amount that a cash book accepts. */
export const MAX_MINOR = 9_000_000_000_000;

const withDecimals = (decimals: number, codes: string) =>
  codes.split(' ').map((code) => [code, decimals] as const);

export const CURRENCY_DECIMALS: ReadonlyMap<string, number> = new Map([
  ...withDecimals(0, 'IDR JPY KRW VND CLP ISK UGX PYG XAF XOF XPF KMF RWF VUV'),
  ...withDecimals(3, 'BHD JOD KWD OMR TND LYD IQD'),
  ...withDecimals(2, 'USD EUR GBP SGD MYR AUD NZD CAD CNY HKD THB PHP INR SAR AED CHF BND'),
]);

export const decimalsOf = (code: string) => CURRENCY_DECIMALS.get(code.toUpperCase()) ?? 2;

export const isCurrency = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Z]{3,5}$/.test(value);

/**
 * Reads an amount as people type it, with either "." or "," as the decimal mark. The last mark is
 * the decimal one only when the digits after it fit the currency; all others group thousands.
 */
export function parseAmount(text: string, currency: string): number | null {
  const kept = text.replace(/[^\d.,-]/g, '');
  if (!/\d/.test(kept)) return null;
  const unsigned = kept.replaceAll('-', '');
  const decimals = decimalsOf(currency);
  const tail = /[.,](\d+)$/.exec(unsigned)?.[1] ?? '';
  const fraction = tail.length <= decimals ? tail : '';
  const whole = unsigned.slice(0, unsigned.length - fraction.length).replace(/[.,]/g, '');
  const minor = Number(whole + fraction.padEnd(decimals, '0'));
  if (!Number.isSafeInteger(minor)) return null;
  return kept.startsWith('-') && minor > 0 ? -minor : minor;
}

/** "1,234.50", without sign or currency. */
export function groupDigits(value: number, decimals: number): string {
  const digits = String(Math.trunc(Math.abs(value))).padStart(decimals + 1, '0');
  const point = digits.length - decimals;
  const whole = digits.slice(0, point).replace(/\B(?=(\d{3})+$)/g, ',');
  return decimals > 0 ? `${whole}.${digits.slice(point)}` : whole;
}

/** Parts as equal as possible that add up to the total; the first ones get the spare units. */
export function splitAmount(total: number, parts: number): number[] {
  if (!Number.isSafeInteger(total) || total < 0 || !Number.isInteger(parts) || parts < 1) return [];
  const rest = total % parts;
  const base = (total - rest) / parts;
  return Array.from({ length: parts }, (_, index) => (index < rest ? base + 1 : base));
}
