/**
 * Text in the app's sizes and colours. Labels, titles and rows grow with the system's font scale
 * up to the cap of their kind; running text takes `cap="none"`.
 */
import { StyleSheet, Text, type TextProps, type TextStyle } from 'react-native';
import { useLineScale } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, FONT_CAP, fontSize } from '#/ui/theme/tokens';

export interface AppTextProps extends Omit<TextProps, 'aria-live'> {
  size?: keyof typeof fontSize | number;
  tone?: ColorToken;
  weight?: TextStyle['fontWeight'];
  cap?: keyof typeof FONT_CAP | 'none';
  /** Makes it a heading: 1 for the title of a screen, 2 for sheets and sections. */
  heading?: 1 | 2 | 3;
  /** Screen readers announce changes of the text. */
  'aria-live'?: 'polite';
}

export function AppText({
  size = 'body',
  tone = 'fg',
  weight,
  cap = 'ui',
  heading,
  'aria-live': live,
  style,
  ...rest
}: AppTextProps) {
  const { c } = useTheme();
  const px = typeof size === 'number' ? size : fontSize[size];
  const maxScale = cap === 'none' ? undefined : FONT_CAP[cap];
  const lineScale = useLineScale(
    rest.maxFontSizeMultiplier ?? maxScale ?? Number.POSITIVE_INFINITY,
  );
  const lineHeight = Math.round(px * (px < 20 ? 1.4 : 1.25));
  return (
    <Text
      maxFontSizeMultiplier={maxScale}
      {...(heading && { role: 'heading', 'aria-level': heading })}
      // Texts on Android ignore `aria-live`, which only views turn into this.
      accessibilityLiveRegion={live}
      {...rest}
      style={[
        {
          color: c[tone],
          fontSize: px,
          lineHeight,
          fontWeight: weight,
        },
        styles.text,
        // Right-to-left names line up with the other rows instead of moving to the right edge.
        rest.numberOfLines === 1 && styles.line,
        style,
        lineScale < 1 && {
          lineHeight: lineScale * (StyleSheet.flatten(style)?.lineHeight ?? lineHeight),
        },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  // As on the phone, a long word breaks instead of pushing its neighbours out of a row.
  text: { minWidth: 0 },
  line: { textAlign: 'left' },
});
