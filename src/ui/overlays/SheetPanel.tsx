/**
 * The pieces of a bottom sheet: the dimmed backdrop, the panel that slides up and is swiped down,
 * its title. Most sheets use `Sheet`; those with a body of their own assemble the pieces.
 */

import type { ReactNode } from 'react';
import {
  Animated,
  type DimensionValue,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { useHasLittleRoom } from '#/ui/frame/KeyboardSafe';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, type Palette, radius, space } from '#/ui/theme/tokens';
import { useSwipeDown } from './swipeDown';

export interface SheetBackdropProps {
  /** Without it, a tap beside the panel does nothing. */
  onDismiss?(): void;
  label: string;
  children?: ReactNode;
}

export function SheetBackdrop({ onDismiss, label, children }: SheetBackdropProps) {
  return (
    <View style={styles.fill}>
      <View style={styles.front} pointerEvents="box-none">
        {children}
      </View>
      {/* Last in the tree, though drawn behind the panel, so that the focus starts in the panel. */}
      <Tap
        feedback="none"
        role="button"
        aria-label={label}
        tabIndex={-1}
        onPress={onDismiss}
        style={styles.dim}
      />
    </View>
  );
}

/** The panel of a sheet: as high as its content, up to a share of the window. */
export function sheetPanelStyle(
  palette: Palette,
  bottomInset: number,
  maxHeight: DimensionValue = '88%',
): ViewStyle {
  return {
    maxHeight,
    backgroundColor: palette.surface,
    borderTopLeftRadius: radius.xl,
    borderTopRightRadius: radius.xl,
    paddingBottom: Math.max(bottomInset, 14) + 4,
  };
}

export interface SheetPanelProps {
  onClose(): void;
  closeLabel: string;
  /** False hides the close button. */
  closable?: boolean;
  heading?: ReactNode;
  swipe?: boolean;
  style?: StyleProp<ViewStyle>;
  /** Side margins of the header. */
  headerInset?: number;
  children?: ReactNode;
}

export function SheetPanel({
  onClose,
  closeLabel,
  closable = true,
  heading,
  swipe = true,
  style,
  headerInset = 0,
  children,
}: SheetPanelProps) {
  const { c } = useTheme();
  const { offset, handlers } = useSwipeDown(swipe, onClose);
  return (
    <Animated.View
      style={[
        styles.panel,
        { borderTopColor: c.divider },
        style,
        { transform: [{ translateY: offset }] },
      ]}
    >
      <View {...handlers} style={{ marginHorizontal: headerInset }}>
        <View style={styles.grabStrip}>
          {swipe && <View style={[styles.grabBar, { backgroundColor: alpha(c['fg-3'], 0.7) }]} />}
        </View>
        <View style={styles.headerRow}>
          <View style={styles.heading}>{heading}</View>
          {closable && (
            <IconButton
              icon="close"
              size={20}
              label={closeLabel}
              hitSlop={space.xs}
              onPress={onClose}
            />
          )}
        </View>
      </View>
      {children}
    </Animated.View>
  );
}

export function SheetTitle({ children, inset = 14 }: { children?: ReactNode; inset?: number }) {
  const isTextLarge = useIsTextLarge();
  const hasLittleRoom = useHasLittleRoom();
  return (
    <AppText
      heading={2}
      numberOfLines={isTextLarge && !hasLittleRoom ? 4 : 2}
      size="title"
      weight="600"
      style={{ marginHorizontal: inset, flexShrink: 1 }}
    >
      {children}
    </AppText>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  front: { flex: 1, justifyContent: 'flex-end', zIndex: 1 },
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.45)' },
  panel: {
    width: '100%',
    maxWidth: 600,
    alignSelf: 'center',
    borderTopWidth: 1,
    overflow: 'hidden',
  },
  grabStrip: { height: 14, alignItems: 'center', justifyContent: 'flex-end' },
  grabBar: { width: 36, height: 4, borderRadius: radius.pill },
  headerRow: { minHeight: 44, flexDirection: 'row', alignItems: 'center' },
  heading: { flex: 1 },
});
