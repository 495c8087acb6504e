/** The drawing of an on-off switch. The row around it takes the press and has the role. */
import { useEffect, useRef } from 'react';
import { Animated, View } from 'react-native';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { useReducedMotion, useTheme } from '#/ui/theme/theme';
import { motion } from '#/ui/theme/tokens';

const WIDTH = 46;
const HEIGHT = 28;
const THUMB = 20;
/**
 * The padding is (28 - 20) / 2 = 4 on each side, so the thumb has 46 - 8 - 20 = 18 to move, the
 * same as width minus height.
 */
const TRAVEL = WIDTH - HEIGHT;

export function AppSwitch({ value }: { value: boolean }) {
  const { c } = useTheme();
  const reduced = useReducedMotion();
  // Starts at the end that fits the first value, so nothing slides on mounting. The ref keeps one
  // animated value across renders.
  const place = useRef(new Animated.Value(value ? TRAVEL : 0)).current;
  useEffect(() => {
    const move = Animated.timing(place, {
      toValue: value ? TRAVEL : 0,
      duration: reduced ? 0 : motion.fastMs,
      useNativeDriver: nativeDriver,
    });
    move.start();
    // When the value flips midway, the old movement stops and the next starts from where the thumb
    // is.
    return () => move.stop();
  }, [place, value, reduced]);
  return (
    <View
      style={{
        width: WIDTH,
        height: HEIGHT,
        padding: (HEIGHT - THUMB) / 2,
        borderRadius: HEIGHT / 2,
        backgroundColor: value ? c.accent : c['line-strong'],
      }}
    >
      <Animated.View
        style={{
          width: THUMB,
          height: THUMB,
          borderRadius: THUMB / 2,
          backgroundColor: value ? c['accent-fg'] : c['fg-2'],
          transform: [{ translateX: place }],
        }}
      />
    </View>
  );
}
