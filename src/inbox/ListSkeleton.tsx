/** Stands where the chats will be while the first of them are fetched. */

import { useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { AVATAR_SIZE, useRowHeight } from '#/ui/frame/listLayout';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { useReducedMotion, useTheme } from '#/ui/theme/theme';
import { GUTTER } from '#/ui/theme/tokens';

/** Widths of the name and of the line below it, in percent. */
const ROWS = [
  [38, 72],
  [52, 60],
  [30, 80],
  [44, 54],
  [34, 68],
  [48, 40],
] as const;

const FAINT = 0.45;
const HALF_PULSE_MS = 800;

function usePulse(): Animated.Value {
  const isStill = useReducedMotion();
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (isStill) return undefined;
    const to = (toValue: number) =>
      Animated.timing(opacity, {
        toValue,
        duration: HALF_PULSE_MS,
        useNativeDriver: nativeDriver,
      });
    const pulse = Animated.loop(Animated.sequence([to(FAINT), to(1)]));
    pulse.start();
    return () => {
      pulse.stop();
      opacity.setValue(1);
    };
  }, [isStill, opacity]);
  return opacity;
}

export function ListSkeleton({ label }: { label: string }) {
  const { c } = useTheme();
  const height = useRowHeight();
  const shade = { backgroundColor: c['surface-3'] };
  return (
    <Animated.View accessible aria-busy aria-label={label} style={{ opacity: usePulse() }}>
      {ROWS.map(([name, line]) => (
        <View key={name} style={[styles.row, { height }]}>
          <View style={[styles.avatar, shade]} />
          <View style={styles.texts}>
            <View style={[styles.bar, shade, { width: `${name}%` }]} />
            <View style={[styles.bar, shade, { width: `${line}%` }]} />
          </View>
        </View>
      ))}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: GUTTER },
  avatar: { width: AVATAR_SIZE, height: AVATAR_SIZE, borderRadius: AVATAR_SIZE * 0.34 },
  texts: { flex: 1, gap: 10 },
  bar: { height: 11, borderRadius: 6 },
});
