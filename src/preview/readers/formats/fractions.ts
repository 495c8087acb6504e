/** Number formats that show a fraction, such as `# ?/?` ("3 1/2") or `?/8`. */
export interface FractionForm {
  hasWholePart: boolean;
  /** The denominator itself when it is fixed, else the largest one allowed. */
  denominator: number;
  isFixed: boolean;
}

const FRACTION = /^([#0]+\s+)?[?#0]+\s*\/\s*(?:([?#0]+)|([1-9]\d{0,3}))$/;
const MAX_MAGNITUDE = 1e12;
/** A larger denominator must be closer by more than this to win. */
const TOLERANCE = 1e-12;

export function fractionFormOf(section: string): FractionForm | undefined {
  // Office programs store the space after the whole part escaped: `#\ ?/?`.
  const match = FRACTION.exec(section.replace(/_./gs, '').replaceAll('\\ ', ' ').trim());
  if (!match) return undefined;
  const [, whole, placeholders = '', fixed] = match;
  const denominator = fixed ? Number(fixed) : 10 ** Math.min(placeholders.length, 3) - 1;
  return { hasWholePart: whole !== undefined, denominator, isFixed: fixed !== undefined };
}

export function fractionText(form: FractionForm, magnitude: number): string | undefined {
  if (magnitude > MAX_MAGNITUDE) return undefined;
  const whole = form.hasWholePart ? Math.floor(magnitude) : 0;
  const rest = magnitude - whole;
  const denominator = form.isFixed ? form.denominator : bestDenominator(rest, form.denominator);
  const numerator = Math.round(rest * denominator);
  if (form.hasWholePart && numerator === denominator) return String(whole + 1);
  if (numerator === 0) return String(whole);
  return `${whole === 0 ? '' : `${whole} `}${numerator}/${denominator}`;
}

/**
 * The closest fraction is a convergent of the value's continued fraction, or the last step towards
 * the next convergent that still fits. That makes about ten candidates in place of 999 for a cell.
 */
function bestDenominator(value: number, max: number): number {
  const errorOf = (q: number) => Math.abs(value - Math.round(value * q) / q);
  let best = 1;
  let previous = 0;
  let current = 1;
  for (let rest = value % 1; rest > 0; rest = (1 / rest) % 1) {
    const term = Math.floor(1 / rest);
    const steps = Math.min(term, Math.floor((max - previous) / current));
    if (steps < 1) break;
    [previous, current] = [current, previous + steps * current];
    if (errorOf(current) < errorOf(best) - TOLERANCE) best = current;
    if (steps < term) break;
  }
  return best;
}
