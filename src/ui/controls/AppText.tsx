/**
 * Text in the app's sizes and colours. Labels, titles and rows grow with the system's font scale
 * up to the cap of their kind; running text takes `cap="none"`.
 */
import { StyleSheet, Text, type TextProps, type TextStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, FONT_CAP, fontSize } from '#/ui/theme/tokens';

export interface AppTextProps extends TextProps {
  size?: keyof typeof fontSize | number;
  tone?: ColorToken;
  weight?: TextStyle['fontWeight'];
  cap?: keyof typeof FONT_CAP | 'none';
}

export function AppText({
  size = 'body',
  tone = 'fg',
  weight,
  cap = 'ui',
  style,
  ...rest
}: AppTextProps) {
  const { c } = useTheme();
  const px = typeof size === 'number' ? size : fontSize[size];
  return (
    <Text
      maxFontSizeMultiplier={cap === 'none' ? undefined : FONT_CAP[cap]}
      {...rest}
      style={[
        {
          color: c[tone],
          fontSize: px,
          lineHeight: Math.round(px * (px < 20 ? 1.4 : 1.25)),
          fontWeight: weight,
        },
        // An Arabic name among others begins where they begin, not at the far end of its row.
        rest.numberOfLines === 1 && styles.line,
        style,
      ]}
    />
  );
}

const styles = StyleSheet.create({ line: { textAlign: 'left' } });
