/** The black full-screen window of the review and the viewer. Its controls are dark in any theme. */
import type { ReactNode } from 'react';
import { StatusBar, StyleSheet, View } from 'react-native';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { FixedScheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { ON_MEDIA } from './onMedia';

/**
 * onBack runs when the system asks to close the modal, such as through Android's back button. The
 * caller must stop rendering the window, which has no visibility state of its own.
 */
export interface MediaWindowProps {
  label: string;
  onBack(): void;
  children: ReactNode;
}

export function MediaWindow({ label, onBack, children }: MediaWindowProps) {
  const { top, left, right, bottom } = useWindowInsets();
  // The insets pad the inner view, not the backdrop, so the backdrop's colour isn't held back by
  // them. With a bottom inset of 0, space.sm still applies.
  const padding = {
    paddingTop: top,
    paddingLeft: left,
    paddingRight: right,
    paddingBottom: Math.max(bottom, space.sm),
  };
  // transparent follows the spread, so it wins over a value from overWindow.
  return (
    <AppModal {...overWindow} transparent={false} aria-label={label} onRequestClose={onBack}>
      <StatusBar barStyle="light-content" />
      <FixedScheme value="dark">
        <KeyboardSafe coverable={bottom} style={styles.backdrop}>
          <View style={[styles.fill, padding]}>{children}</View>
        </KeyboardSafe>
      </FixedScheme>
    </AppModal>
  );
}

const styles = StyleSheet.create({
  backdrop: { backgroundColor: ON_MEDIA.backdrop },
  fill: { flex: 1 },
});
