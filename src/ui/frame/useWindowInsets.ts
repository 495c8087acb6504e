/**
 * The safe-area insets of the whole window, as overlays measure them. Panes change the insets of
 * the screens inside them, so whatever covers the whole window uses these instead.
 */
import { type EdgeInsets, initialWindowMetrics } from 'react-native-safe-area-context';
import { createStore, useStore } from '#/base/store';

const insets = createStore<EdgeInsets>(
  initialWindowMetrics?.insets ?? { top: 0, right: 0, bottom: 0, left: 0 },
);

export function reportWindowInsets(next: EdgeInsets): void {
  const sides = ['top', 'right', 'bottom', 'left'] as const;
  if (sides.some((side) => next[side] !== insets.get()[side])) insets.set(next);
}

export const useWindowInsets = (): EdgeInsets => useStore(insets);
