/** A drawing that scales with the width. Screen readers skip it and read the list beside it. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg from 'react-native-svg';
import { visualWidth } from '#/spaces/modules/dashboards/visuals/types';
import { radius } from '#/ui/theme/tokens';

export const MAX_CANVAS_WIDTH = 480;

export interface CanvasProps {
  /** Of the view box. */
  height: number;
  /** `scale` is the size of one unit on the screen. */
  children(scale: number): ReactNode;
}

export function Canvas({ height, children }: CanvasProps) {
  const [width, setWidth] = useState(visualWidth);
  return (
    <View
      aria-hidden
      style={[styles.canvas, { aspectRatio: visualWidth / height }]}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width || visualWidth)}
    >
      <Svg width="100%" height="100%" viewBox={`0 0 ${visualWidth} ${height}`}>
        {children(width / visualWidth)}
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  canvas: {
    width: '100%',
    maxWidth: MAX_CANVAS_WIDTH,
    alignSelf: 'center',
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
});
