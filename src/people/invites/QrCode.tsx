/** A QR code. It is black on white in both themes, because scanners expect that. */
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Rect } from 'react-native-svg';
import { radius } from '#/ui/theme/tokens';
import { qrPath } from './qrPath';

/**
 * The drawn side stays the same for every text. The viewBox scales the path to it, so a larger
 * code gets smaller squares.
 */
const SIDE = 220;

/**
 * The path is computed again only when the text changes. The label describes the image to screen
 * readers.
 */
export function QrCode({ text, label }: { text: string; label: string }) {
  const { size, path } = useMemo(() => qrPath(text), [text]);
  return (
    <View accessible role="img" aria-label={label} style={styles.frame}>
      <Svg width={SIDE} height={SIDE} viewBox={`0 0 ${size} ${size}`}>
        <Rect width={size} height={size} fill="white" />
        <Path d={path} fill="black" />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { alignSelf: 'center', borderRadius: radius.md, overflow: 'hidden' },
});
