/** Takes safe-area insets away from a part of the window that does not touch those edges. */
import { type ReactNode, useMemo } from 'react';
import {
  type EdgeInsets,
  SafeAreaInsetsContext,
  useSafeAreaInsets,
} from 'react-native-safe-area-context';

export interface PaneInsetsProps {
  without: keyof EdgeInsets;
  /** Otherwise the insets stay as they are. */
  when: boolean;
  children: ReactNode;
}

export function PaneInsets({ without, when, children }: PaneInsetsProps) {
  const insets = useSafeAreaInsets();
  const inside = useMemo(
    () => (when ? { ...insets, [without]: 0 } : insets),
    [insets, without, when],
  );
  return <SafeAreaInsetsContext.Provider value={inside}>{children}</SafeAreaInsetsContext.Provider>;
}
