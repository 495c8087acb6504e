/** Grey placeholders that pulse while the real content loads. */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, type DimensionValue, View } from 'react-native';
import { useT } from '#/i18n/t';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { useReducedMotion, useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

const FAINT = 0.45;
/**
 * One way only: a full pulse, out and in, takes 1600 ms.
 */
const HALF_PULSE_MS = 800;

/** An opacity that fades out and in, or stays at 1 with reduced motion. */
export function usePulse(): Animated.Value {
  const isReduced = useReducedMotion();
  // Kept in state so that one value lasts through all renders; a new one on each render would cut
  // the view off from the running animation.
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (isReduced) return;
    const to = (toValue: number) =>
      Animated.timing(opacity, { toValue, duration: HALF_PULSE_MS, useNativeDriver: nativeDriver });
    const pulse = Animated.loop(Animated.sequence([to(FAINT), to(1)]));
    pulse.start();
    // Stopping leaves the opacity wherever the pulse was, say at 0.6. Setting it to 1 keeps the
    // placeholder from staying faint when reduced motion is switched on midway.
    return () => {
      pulse.stop();
      opacity.setValue(1);
    };
  }, [isReduced, opacity]);
  return opacity;
}

export function Skeleton({ label, children }: { label?: string; children: ReactNode }) {
  const t = useT();
  // `accessible` joins the blocks into one element, so a screen reader speaks a single label.
  return (
    <Animated.View
      accessible
      role="progressbar"
      aria-busy
      aria-label={label ?? t('shared.ui.loading')}
      style={{ opacity: usePulse() }}
    >
      {children}
    </Animated.View>
  );
}

export interface SkeletonBlockProps {
  width?: DimensionValue;
  height?: number;
  corner?: number;
}

export function SkeletonBlock({ width, height = 12, corner = radius.lg }: SkeletonBlockProps) {
  const { c } = useTheme();
  // Without a width the block is as wide as its parent's layout makes it, which in a plain column
  // is the full width.
  return <View style={{ width, height, borderRadius: corner, backgroundColor: c['surface-3'] }} />;
}
