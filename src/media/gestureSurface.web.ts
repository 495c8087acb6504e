import type { ViewStyle } from 'react-native';

/** Keeps the browser from scrolling, zooming or selecting while a view handles a gesture. */
export const gestureSurface = { touchAction: 'none', userSelect: 'none' } as ViewStyle;
