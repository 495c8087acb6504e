/** The window of the lock screen and of PIN tasks. Its content is centred, and scrolls if needed. */
import { ScrollView, StyleSheet } from 'react-native';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { AppModal, type AppModalProps, overWindow } from '#/ui/overlays/AppModal';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER } from '#/ui/theme/tokens';

export function PinFrame({ children, ...modal }: AppModalProps) {
  const { c } = useTheme();
  const { top, right, bottom, left } = useWindowInsets();
  // Applied to the content and not to the scroll view, so the background still reaches the
  // window's edges.
  const padding = {
    paddingTop: top,
    paddingRight: right + GUTTER,
    paddingBottom: bottom,
    paddingLeft: left + GUTTER,
  };
  // The caller's props come last and win over those of overWindow.
  return (
    <AppModal {...overWindow} {...modal}>
      <ScrollView
        accessibilityViewIsModal
        style={{ backgroundColor: c.surface }}
        contentContainerStyle={[styles.content, padding]}
      >
        {children}
      </ScrollView>
    </AppModal>
  );
}

/**
 * Growing to at least the window's height is what lets short content be centred, while taller
 * content scrolls.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1, alignItems: 'center', justifyContent: 'center' },
});
