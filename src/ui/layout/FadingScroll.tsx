/** As high as its content, or as high as there is room; then a fade tells that there is more. */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { MoreBelow, useMoreBelow } from './MoreBelow';

export function FadingScroll({ children }: { children: ReactNode }) {
  const below = useMoreBelow();
  return (
    <View style={styles.area}>
      <ScrollView
        style={styles.area}
        scrollEventThrottle={64}
        onContentSizeChange={(_width, height) => below.content(height)}
        onLayout={({ nativeEvent }) => below.view(nativeEvent.layout.height)}
        onScroll={({ nativeEvent }) => below.scrolled(nativeEvent.contentOffset.y)}
      >
        {children}
      </ScrollView>
      <MoreBelow show={below.more} />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { flexGrow: 0, flexShrink: 1 },
});
