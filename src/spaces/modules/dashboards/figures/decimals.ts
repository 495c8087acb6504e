/** Exact decimals: integers that count steps of 10^-10. Sums and differences are never rounded. */

const FRACTION_DIGITS = 10;
const DECIMAL = /^(-?\d{1,32})(?:\.(\d{1,10}))?$/;
const PLAIN_NUMBER = /^(-?)(\d+)(?:\.(\d+))?$/;

export function dashboardDecimalUnits(text: string | undefined): bigint | undefined {
  const parts = text === undefined ? null : DECIMAL.exec(text);
  return parts ? BigInt(parts[1] + (parts[2] ?? '').padEnd(FRACTION_DIGITS, '0')) : undefined;
}

/** Without leading or trailing zeros, and without grouping. */
export function dashboardDecimalText(units: bigint): string {
  const digits = (units < 0n ? -units : units).toString().padStart(FRACTION_DIGITS + 1, '0');
  const whole = digits.slice(0, -FRACTION_DIGITS);
  const fraction = digits.slice(-FRACTION_DIGITS).replace(/0+$/, '');
  return `${units < 0n ? '-' : ''}${whole}${fraction && `.${fraction}`}`;
}

export const isPlainNumber = (text: string) => PLAIN_NUMBER.test(text);

/** For placing points and shapes, where floating point will do. NaN when it isn't a number. */
export const approximate = (text: string | undefined) =>
  text && /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(text.trim()) ? Number(text) : Number.NaN;

/** Groups the digits and keeps the fraction as it is. Other texts come back unchanged. */
export function formatDashboardNumber(value: string | number, locale: string): string {
  const parts = PLAIN_NUMBER.exec(String(value));
  if (!parts) return String(value);
  const [, sign, whole = '', fraction] = parts;
  const [group, mark] = /^id(-|$)/.test(locale) ? ['.', ','] : [',', '.'];
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, group);
  return `${sign}${grouped}${fraction ? mark + fraction : ''}`;
}
