/** Lets layouts follow the system's text size. */
import { useSyncExternalStore } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { FONT_CAP } from './tokens';

const LARGE_FROM = 1.25;

/** True when a narrow window has no room for two texts side by side. */
export const useIsTextLarge = (): boolean => useWindowDimensions().fontScale >= LARGE_FROM;

/** How much titles, labels and rows are enlarged. Multiply the room kept for them by it. */
export const useTextScale = (): number =>
  Math.min(Math.max(useWindowDimensions().fontScale, 1), FONT_CAP.ui);

function onDimensions(notify: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', notify);
  return () => subscription.remove();
}

/**
 * What the line height of a text with this cap has to be multiplied by. The phone caps only the
 * size of the letters, and would move the lines apart.
 */
export function useLineScale(cap: number): number {
  const lineScale = () => Math.min(1, cap / Dimensions.get('window').fontScale);
  return useSyncExternalStore(onDimensions, lineScale, lineScale);
}
