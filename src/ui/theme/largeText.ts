/** Lets layouts follow the system's text size. */
import { useWindowDimensions } from 'react-native';
import { FONT_CAP } from './tokens';

const LARGE_FROM = 1.25;

/** True when a narrow window has no room for two texts side by side. */
export const useIsTextLarge = (): boolean => useWindowDimensions().fontScale >= LARGE_FROM;

/** How much titles, labels and rows are enlarged. Multiply the room kept for them by it. */
export const useTextScale = (): number =>
  Math.min(Math.max(useWindowDimensions().fontScale, 1), FONT_CAP.ui);
