/** A burst of confetti from the top edge of its container, each time that `fire` goes up. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { nativeDriver as useNativeDriver } from '#/ui/theme/nativeDriver';

/**
 * Lets 30 pieces fall once for each new value of `fire`. `Confetti` uses that number as the key of
 * `Burst`, so a change drops the running burst and mounts one with new random pieces.
 * `createPiece` pairs a piece's style with the timing that drives it, and `Burst` starts the
 * timings together and stops them when it unmounts.
 */
const PIECES = 30;
const COLORS = ['#f43f5e', '#f59e0b', '#10b981', '#3b82f6', '#8b5cf6', '#ec4899', '#facc15'];

const between = (low: number, high: number) => low + Math.random() * (high - low);

function createPiece(index: number) {
  const progress = new Animated.Value(0);
  // Position, rotation and opacity all derive from the one `progress` value, so a single timing
  // moves them in step.
  const run = <V extends number | string>(from: V, to: V) =>
    progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] as number[] | string[] });
  const size = between(6, 12);
  // One to two and a half turns, in either direction with equal chance.
  const spin = between(360, 900) * (Math.random() < 0.5 ? -1 : 1);
  const fall = Animated.timing(progress, {
    toValue: 1,
    delay: between(0, 250),
    duration: between(1500, 2200),
    easing: Easing.in(Easing.quad),
    useNativeDriver,
  });
  // Opacity is 0 at progress 0, so a piece stays invisible during its delay; it fades in over the
  // first tenth and out over the last fifth.
  const style = {
    position: 'absolute',
    left: `${between(0, 100)}%`,
    width: size,
    height: 0.6 * size,
    backgroundColor: COLORS[index % COLORS.length],
    opacity: progress.interpolate({ inputRange: [0, 0.1, 0.8, 1], outputRange: [0, 1, 1, 0] }),
    transform: [
      { translateY: run(-10, 260) },
      { translateX: run(0, between(-40, 40)) },
      { rotate: run<string>('0deg', `${spin}deg`) },
    ],
  } as const;
  return { index, fall, style };
}

export const Confetti = ({ fire }: { fire: number }) => (fire > 0 ? <Burst key={fire} /> : null);

function Burst() {
  // The initializer runs once per mount. Creating pieces during each render would give them new
  // random places and values that no timing drives.
  const [pieces] = useState(() => Array.from({ length: PIECES }, (_, index) => createPiece(index)));
  useEffect(() => {
    const all = Animated.parallel(pieces.map(({ fall }) => fall));
    all.start();
    return () => all.stop();
  }, [pieces]);
  return (
    <View style={styles.layer}>
      {pieces.map(({ index, style }) => (
        <Animated.View key={index} style={style} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none' },
});
