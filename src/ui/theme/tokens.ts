/**
 * The colours, sizes and timings that every screen draws with. Screens read them by name and hold
 * no colours of their own for the common roles.
 */
import type { ColorScheme } from '#/platform/appearance.types';

const light = {
  bg: '#f3f3f7',
  surface: '#ffffff',
  'surface-2': '#f5f5f9',
  'surface-3': '#ececf3',
  line: '#e7e7ef',
  'line-strong': '#d9d9e5',
  fg: '#14141f',
  'fg-2': '#565669',
  'fg-3': '#63637c',
  accent: '#4d4fe3',
  'accent-strong': '#3c3ec7',
  'accent-soft': '#ececfe',
  'accent-fg': '#ffffff',
  'bubble-in': '#ffffff',
  'bubble-in-fg': '#14141f',
  'bubble-out': '#4d4fe3',
  'bubble-out-fg': '#ffffff',
  'chat-bg': '#f3f3f7',
  success: '#0b7f52',
  danger: '#cc2e33',
  'danger-fg': '#ffffff',
  warn: '#d98a0b',
  'warn-fg': '#8a5300',
  'field-line': '#85859e',
  'tick-read': '#a5f3fc',
  'call-end': '#cc2e33',
  'call-accept': '#0b7f52',
};

type BaseToken = keyof typeof light;

const dark: Record<BaseToken, string> = {
  bg: '#0e0f16',
  surface: '#151620',
  'surface-2': '#1b1c28',
  'surface-3': '#232434',
  line: '#242636',
  'line-strong': '#31334a',
  fg: '#ececf4',
  'fg-2': '#a3a3b8',
  'fg-3': '#9899b2',
  accent: '#8688ff',
  'accent-strong': '#9496ff',
  'accent-soft': '#23244a',
  'accent-fg': '#0e0f16',
  'bubble-in': '#1f2030',
  'bubble-in-fg': '#ececf4',
  'bubble-out': '#4d4fe3',
  'bubble-out-fg': '#ffffff',
  'chat-bg': '#11121a',
  success: '#3ecf94',
  danger: '#ff6369',
  'danger-fg': '#0e0f16',
  warn: '#f0b429',
  'warn-fg': '#f0b429',
  'field-line': '#6a6c8c',
  'tick-read': '#a5f3fc',
  'call-end': '#cc2e33',
  'call-accept': '#0b7f52',
};

/** The token that each role takes. Subtle fills need a stronger one to be seen in the dark theme. */
const ROLES = {
  /** Neutral buttons, badges and tracks. */
  control: { light: 'surface-3', dark: 'line-strong' },
  /** Search fields, tiles and neutral notices. */
  inset: { light: 'surface-2', dark: 'surface-3' },
  /** On top of a track or of the chat's wallpaper. */
  raised: { light: 'surface', dark: 'line-strong' },
  /** Lines between rows and table cells. */
  divider: { light: 'line', dark: 'line-strong' },
} as const satisfies Record<string, Record<ColorScheme, BaseToken>>;

export type ColorToken = BaseToken | keyof typeof ROLES;
export type Palette = Readonly<Record<ColorToken, string>>;

function withRoles(base: Record<BaseToken, string>, scheme: ColorScheme): Palette {
  const roles = Object.entries(ROLES).map(([role, tokens]) => [role, base[tokens[scheme]]]);
  return { ...base, ...Object.fromEntries(roles) };
}

export const colors: Readonly<Record<ColorScheme, Palette>> = {
  light: withRoles(light, 'light'),
  dark: withRoles(dark, 'dark'),
};

/** Lightness in percent of a generated avatar: its fill and its initials. */
export interface AvatarLightness {
  bgL: number;
  fgL: number;
}
export const avatar: Readonly<Record<ColorScheme, AvatarLightness>> = {
  light: { bgL: 92, fgL: 27 },
  dark: { bgL: 25, fgL: 84 },
};

export const motion = {
  fastMs: 120,
  baseMs: 200,
  slowMs: 250,
  /** Control points of a cubic Bézier curve. */
  ease: [0.2, 0.8, 0.2, 1],
} as const;

export const space = { xxs: 2, xs: 4, sm: 8, md: 12, lg: 16, xl: 24, xxl: 32 } as const;

/** The side margin of every screen and sheet. */
export const GUTTER = space.lg;

/** The smallest height and width of anything that can be pressed. */
export const TOUCH = 44;

export const radius = { xs: 5, sm: 8, md: 12, lg: 16, xl: 22, bubble: 20, pill: 999 } as const;

/** The font family for code, keys and identifiers. */
export const MONO = 'monospace';

export const fontSize = {
  micro: 10.5,
  caption: 11.5,
  meta: 12.5,
  small: 13,
  ui: 13.5,
  body: 14,
  bodyLg: 14.5,
  input: 15,
  lead: 16,
  title: 17,
  heading: 20,
  display: 22,
} as const;

/**
 * The most that the system's font scale may enlarge a text: `chrome` where the box does not grow
 * with it (badges, tab labels, time stamps), `ui` for titles, labels, buttons and rows. Running
 * text has no cap.
 */
export const FONT_CAP = { chrome: 1.3, ui: 1.6 } as const;

/** A six-digit colour with an opacity from 0 to 1. */
export function alpha(color: string, opacity: number): string {
  const byte = Math.round(Math.min(1, Math.max(0, opacity)) * 255);
  return color + byte.toString(16).padStart(2, '0');
}
