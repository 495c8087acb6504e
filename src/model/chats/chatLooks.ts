/** The background of open chats and the size of message text, as chosen on this device. */
import { keyIn } from '#/i18n/t';

export interface Wallpaper {
  id: string;
  /** Missing for the theme's own background. */
  light?: string;
  dark?: string;
}

export interface TextSize {
  id: string;
  px: number;
}

export const WALLPAPERS: readonly Wallpaper[] = [
  { id: 'default' },
  { id: 'sky', light: '#e4eefb', dark: '#0e1622' },
  { id: 'leaf', light: '#e5f1e6', dark: '#0f1a14' },
  { id: 'sand', light: '#f4ecdd', dark: '#1a1610' },
  { id: 'rose', light: '#f8e8ee', dark: '#1d1117' },
  { id: 'lilac', light: '#ede8fa', dark: '#15111f' },
  { id: 'slate', light: '#dfe3ea', dark: '#07080c' },
];

export const TEXT_SIZES: readonly TextSize[] = [
  { id: 'small', px: 13.5 },
  { id: 'normal', px: 15 },
  { id: 'large', px: 17.5 },
];

/** The stored choice, or the default when it is unknown. */
export const wallpaperId = (stored: unknown) =>
  WALLPAPERS.find(({ id }) => id === stored)?.id ?? 'default';

export const textSizeId = (stored: unknown) =>
  TEXT_SIZES.find(({ id }) => id === stored)?.id ?? 'normal';

export const wallpaperColor = (id: string, scheme: 'light' | 'dark') =>
  WALLPAPERS.find((wallpaper) => wallpaper.id === id)?.[scheme];

export const textSizePx = (id: string) => TEXT_SIZES.find((size) => size.id === id)?.px ?? 15;

export const wallpaperKey = (id: string) => keyIn('shared.wallpaper', id);
export const textSizeKey = (id: string) => keyIn('shared.textSize', id);
