/** A drawn landscape that stands in for the photos and videos of the demo chats. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { ON_MEDIA } from '#/media/onMedia';
import { alpha, radius } from '#/ui/theme/tokens';

/** The hues of the sky and of the ground. */
const PALETTE = [
  [250, 320],
  [255, 300],
  [190, 230],
  [28, 340],
  [160, 210],
  [280, 20],
] as const;

export interface SceneProps {
  /**
   * Picks the pair of hues, so the same seed draws the same landscape each time.
   */
  seed?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function Scene({ seed = 0, style, children }: SceneProps) {
  // The remainder wraps large seeds around the six pairs: 8 % 6 is 2, which gives hues 190 and
  // 230. A negative or fractional seed can miss every index, and then the first pair is used.
  const [sky, ground] = PALETTE[seed % PALETTE.length] ?? PALETTE[0];
  // `style` comes last so that the caller can override the box and give it a shape, as it has no
  // height of its own. The children are drawn last, over the landscape.
  return (
    <View style={[styles.box, { backgroundColor: `hsl(${sky}, 70%, 55%)` }, style]}>
      <View style={[styles.ground, { backgroundColor: `hsla(${ground}, 72%, 46%, 0.55)` }]} />
      <View style={styles.sun} />
      <View style={styles.hill} />
      {children}
    </View>
  );
}

/**
 * The hill is 140% as wide as the box and reaches 35% below it. The box cuts off what sticks out,
 * which leaves the upper half of the hill as a curve.
 */
const styles = StyleSheet.create({
  box: { overflow: 'hidden' },
  ground: { ...StyleSheet.absoluteFill, top: '40%' },
  sun: {
    position: 'absolute',
    left: '15%',
    top: '14%',
    width: '24%',
    aspectRatio: 1,
    borderRadius: radius.pill,
    backgroundColor: alpha(ON_MEDIA.ink, 0.22),
  },
  hill: {
    position: 'absolute',
    left: '-20%',
    right: '-20%',
    bottom: '-35%',
    height: '70%',
    borderRadius: '50%',
    backgroundColor: alpha(ON_MEDIA.backdrop, 0.2),
  },
});
