/**
 * Light or dark, and whether the user wants less movement. Both answer at once, so that the first
 * frame is drawn in the right colours; a late answer of the device reaches the listeners.
 */
import type { Off } from './appLife.types';

export type ColorScheme = 'light' | 'dark';

export interface Appearance {
  /** What the app draws with: the scheme set here, else the device's. */
  scheme(): ColorScheme;
  onScheme(listener: (scheme: ColorScheme) => void): Off;
  /** Forces a scheme on the whole app; null follows the device again. */
  setScheme(scheme: ColorScheme | null): void;
  reducedMotion(): boolean;
  onReducedMotion(listener: (reduced: boolean) => void): Off;
}
