/** Arithmetic on colours that are written as "#rrggbb". */

export const isHexColor = (text: string) => /^#[\da-f]{6}$/i.test(text);

/** Red, green and blue of a colour, written with or without "#". */
export function channelsOf(color: string): number[] {
  const rgb = Number.parseInt(color.slice(-6), 16);
  return [rgb >> 16, (rgb >> 8) & 0xff, rgb & 0xff];
}

/** The six digits of a colour, without "#". */
export const channelDigits = (channels: number[]) =>
  channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('');

/** Moves `from` towards `to` by a share from 0 to 1. */
export function mixColors(from: string, to: string, share: number): string {
  const target = channelsOf(to);
  const mixed = channelsOf(from).map((channel, at) => channel + (target[at]! - channel) * share);
  return `#${channelDigits(mixed)}`;
}

function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = channelsOf(color).map((channel) => {
    const c = channel / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The contrast ratio of WCAG 2, from 1 to 21. */
export function contrast(a: string, b: string): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}
