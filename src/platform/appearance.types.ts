/**
 * The colour scheme and the reduced-motion setting. Both are read synchronously, so that the first
 * frame has the right colours; listeners are notified if the device reports a value later.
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
