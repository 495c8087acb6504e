/** An on-off switch, and its drawing alone for rows that are the switch themselves. */
import { useEffect, useRef } from 'react';
import { Animated, Pressable, type StyleProp, View, type ViewStyle } from 'react-native';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { useReducedMotion, useTheme } from '#/ui/theme/theme';
import { motion } from '#/ui/theme/tokens';

const WIDTH = 46;
const HEIGHT = 28;
const THUMB = 20;
const TRAVEL = WIDTH - HEIGHT;

export interface AppSwitchProps {
  value: boolean;
  onValueChange?(next: boolean): void;
  disabled?: boolean;
  'aria-label'?: string;
  style?: StyleProp<ViewStyle>;
}

export function AppSwitch({ value, onValueChange, disabled, style, ...rest }: AppSwitchProps) {
  return (
    <Pressable
      {...rest}
      role="switch"
      aria-checked={value}
      aria-disabled={!!disabled}
      disabled={disabled}
      hitSlop={8}
      onPress={() => onValueChange?.(!value)}
      style={[{ borderRadius: HEIGHT / 2, opacity: disabled ? 0.5 : 1 }, style]}
    >
      <SwitchFace value={value} />
    </Pressable>
  );
}

export function SwitchFace({ value }: { value: boolean }) {
  const { c } = useTheme();
  const reduced = useReducedMotion();
  const place = useRef(new Animated.Value(value ? TRAVEL : 0)).current;
  useEffect(() => {
    const move = Animated.timing(place, {
      toValue: value ? TRAVEL : 0,
      duration: reduced ? 0 : motion.fastMs,
      useNativeDriver: nativeDriver,
    });
    move.start();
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
