/** The arrow that appears behind a message while it is swiped to reply. */

import { Animated, StyleSheet } from 'react-native';
import { Icon } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

/**
 * The offset at which the arrow has its full size and opacity.
 */
const FULL_AT = 44;

export function ReplyMark({ offset }: { offset: Animated.Value }) {
  const { c } = useTheme();
  // An offset of 22 gives 0.5 and 44 gives 1. Without the clamp, 66 would enlarge the arrow to
  // 1.5, and a negative offset would mirror it.
  const grown = offset.interpolate({
    inputRange: [0, FULL_AT],
    outputRange: [0, 1],
    extrapolate: 'clamp',
  });
  const look = {
    backgroundColor: c['accent-soft'],
    opacity: grown,
    transform: [{ scale: grown }],
  };
  return (
    <Animated.View pointerEvents="none" style={[styles.mark, look]}>
      <Icon name="reply" size={18} color={c.accent} />
    </Animated.View>
  );
}

/**
 * The negative margin is half the height of 32, which centres the mark on the row's middle.
 */
const styles = StyleSheet.create({
  mark: {
    position: 'absolute',
    left: 14,
    top: '50%',
    marginTop: -16,
    width: 32,
    height: 32,
    borderRadius: radius.lg,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
