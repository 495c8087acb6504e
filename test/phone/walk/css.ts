/** Native values as CSS and HTML. */
import type { Props } from '../harness/view';

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (char) => ESCAPES[char]!);

/** Android's colours are signed numbers: alpha, red, green, blue. */
export function cssColor(value: unknown): string | undefined {
  if (typeof value !== 'number') return typeof value === 'string' ? value : undefined;
  const [alpha, ...rgb] = [24, 16, 8, 0].map((bits) => (value >>> bits) & 255);
  return `rgba(${rgb.join(',')},${(alpha! / 255).toFixed(3)})`;
}

const isSet = ([, value]: [string, unknown]) => value != null && value !== '';

/** A number is a length. */
export const cssText = (style: Props): string =>
  Object.entries(style)
    .filter(isSet)
    .map(([name, value]) => `${name}:${typeof value === 'number' ? `${value}px` : value}`)
    .join(';');

export const attributesHtml = (attributes: Props): string =>
  Object.entries(attributes)
    .filter(isSet)
    .map(([name, value]) => ` ${name}="${escapeHtml(String(value))}"`)
    .join('');

/** An element that is placed within its parent. */
export const placedHtml = (style: Props, inner: string): string =>
  `<div style="${escapeHtml(cssText(style))}">${inner}</div>`;
