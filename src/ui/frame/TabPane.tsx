/**
 * Keeps the screen of a hidden tab alive but idle: its state and scroll positions stay, and it is
 * not rendered again until it is shown.
 */
import { createContext, memo, type ReactNode, useContext } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

const PaneShown = createContext(true);

/** Whether the pane around the caller is shown. Changes arrive while the pane is frozen too. */
export const usePaneShown = (): boolean => useContext(PaneShown);

/** Doesn't render its children while hidden, and renders the latest ones when shown again. */
export const WhileSeen = memo(
  function WhileSeen({ children }: { seen: boolean; children: ReactNode }) {
    return children;
  },
  (_, next) => !next.seen,
);

export function TabPane({ shown, children }: { shown: boolean; children: ReactNode }) {
  return (
    <PaneShown.Provider value={shown}>
      <View
        aria-hidden={!shown}
        pointerEvents={shown ? 'auto' : 'none'}
        style={[StyleSheet.absoluteFill, styles.pane]}
      >
        <View removeClippedSubviews={!shown} style={[styles.content, !shown && styles.away]}>
          <WhileSeen seen={shown}>{children}</WhileSeen>
        </View>
      </View>
    </PaneShown.Provider>
  );
}

const styles = StyleSheet.create({
  pane: { overflow: 'hidden' },
  content: { flex: 1 },
  // Browsers would still step into the hidden controls with the Tab key; the phone skips this.
  away: { transform: [{ translateY: 30_000 }], visibility: 'hidden' } as ViewStyle,
});
