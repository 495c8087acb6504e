/** The play sign and the duration that mark a tile as a video. They lie over their parent. */
import { StyleSheet, View } from 'react-native';
import { ON_MEDIA } from '#/media/onMedia';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { radius, space } from '#/ui/theme/tokens';

/**
 * Width and height of the play sign, which the pill radius turns into a circle.
 */
const SIGN = 48;

/**
 * `at` names the style that pins the duration to the upper or lower edge. The duration is
 * positioned absolutely, so it doesn't push the play sign off centre. A missing or empty duration
 * leaves just the sign.
 */
export function VideoMarks({ duration, at }: { duration?: string; at: 'top' | 'bottom' }) {
  return (
    <View style={styles.over}>
      <View style={styles.sign}>
        <Icon name="play" color={ON_MEDIA.ink} />
      </View>
      {!!duration && (
        <AppText size="caption" weight="600" cap="chrome" style={[styles.duration, styles[at]]}>
          {duration}
        </AppText>
      )}
    </View>
  );
}

/**
 * `as const` keeps the literal types, which the style types demand once this is spread into them.
 */
const centred = { alignItems: 'center', justifyContent: 'center' } as const;
/**
 * The backdrop that the sign and the duration share, so that the light ink stays readable on a
 * picture.
 */
const shaded = { borderRadius: radius.pill, backgroundColor: ON_MEDIA.shade } as const;
const styles = StyleSheet.create({
  over: { ...StyleSheet.absoluteFill, ...centred },
  sign: { ...centred, ...shaded, width: SIGN, height: SIGN },
  duration: {
    ...shaded,
    position: 'absolute',
    left: space.sm,
    paddingHorizontal: space.sm,
    color: ON_MEDIA.ink,
  },
  top: { top: space.sm },
  bottom: { bottom: space.sm },
});
