/**
 * The current theme. Callers of `useTheme` render again when light and dark change, so
 * that all colours of a screen switch together.
 */
import { createContext, useContext, useSyncExternalStore } from 'react';
import { appearance } from '#/platform/appearance';
import type { ColorScheme } from '#/platform/appearance.types';
import { paintPage } from './pageStyle';
import { type AvatarLightness, avatar, colors, type Palette } from './tokens';

export interface Theme {
  name: ColorScheme;
  c: Palette;
  av: AvatarLightness;
}

const themes: Readonly<Record<ColorScheme, Theme>> = {
  light: { name: 'light', c: colors.light, av: avatar.light },
  dark: { name: 'dark', c: colors.dark, av: avatar.dark },
};

/** For code outside components; screens use the hook. */
const currentTheme = (): Theme => themes[appearance.scheme() === 'dark' ? 'dark' : 'light'];

/** Gives the controls below it one scheme whatever the user's theme, as around pictures. */
export const FixedScheme = createContext<ColorScheme | undefined>(undefined);

export function useTheme(): Theme {
  const fixed = useContext(FixedScheme);
  const current = useSyncExternalStore(appearance.onScheme, currentTheme, currentTheme);
  return fixed ? themes[fixed] : current;
}

export function useReducedMotion(): boolean {
  return useSyncExternalStore(
    appearance.onReducedMotion,
    appearance.reducedMotion,
    appearance.reducedMotion,
  );
}

paintPage(currentTheme().c, currentTheme().name);
appearance.onScheme(() => paintPage(currentTheme().c, currentTheme().name));
