/**
 * The safe-area insets of the whole window, as overlays measure them. Panes change the insets of
 * the screens inside them; what covers the window again stands in `WindowInsets`.
 */
import { type ReactNode, useSyncExternalStore } from 'react';
import {
  type EdgeInsets,
  initialWindowMetrics,
  SafeAreaInsetsContext,
} from 'react-native-safe-area-context';
import { createListeners } from '#/base/listeners';

let insets: EdgeInsets = initialWindowMetrics?.insets ?? { top: 0, right: 0, bottom: 0, left: 0 };
const { subscribe, notify } = createListeners();

export function reportWindowInsets(next: EdgeInsets): void {
  const sides = ['top', 'right', 'bottom', 'left'] as const;
  if (sides.every((side) => next[side] === insets[side])) return;
  insets = next;
  notify();
}

const current = () => insets;

export const useWindowInsets = (): EdgeInsets => useSyncExternalStore(subscribe, current, current);

export function WindowInsets({ children }: { children: ReactNode }) {
  return (
    <SafeAreaInsetsContext.Provider value={useWindowInsets()}>
      {children}
    </SafeAreaInsetsContext.Provider>
  );
}
