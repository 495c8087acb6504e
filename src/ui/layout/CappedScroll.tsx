/**
 * For content that stays in place above a list or a form. Beyond a share of the window's height it
 * scrolls, so that large text or a low window can't push the rest off the screen.
 */
import { ScrollView, type ScrollViewProps, StyleSheet, useWindowDimensions } from 'react-native';

export function CappedScroll({
  share = 1 / 3,
  style,
  ...rest
}: ScrollViewProps & { share?: number }) {
  const { height } = useWindowDimensions();
  return (
    <ScrollView
      persistentScrollbar
      keyboardShouldPersistTaps="handled"
      {...rest}
      style={[styles.view, { maxHeight: share * height }, style]}
    />
  );
}

const styles = StyleSheet.create({ view: { flexGrow: 0, flexShrink: 0 } });
