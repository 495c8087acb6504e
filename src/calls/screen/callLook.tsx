/** The colours and the text of the call screen, which is dark in both themes. */
import { StyleSheet } from 'react-native';
import { AppText, type AppTextProps } from '#/ui/controls/AppText';
import { alpha, colors } from '#/ui/theme/tokens';

export const night = colors.dark;
export const WHITE = colors.light.surface;
/** Behind buttons on the plain background. */
export const FAINT = alpha(WHITE, 0.16);
/** Behind anything that may lie on a video. */
export const SHADE = alpha(night.bg, 0.62);

export function CallText({ isDim, style, ...text }: AppTextProps & { isDim?: boolean }) {
  return <AppText {...text} style={[styles.text, isDim && styles.dim, style]} />;
}

const styles = StyleSheet.create({
  text: { color: WHITE, fontVariant: ['tabular-nums'] },
  dim: { color: alpha(WHITE, 0.8) },
});
