import type { ViewStyle } from 'react-native';

/** The style of a view that handles its own drags and pinches. The phone needs none. */
export const gestureSurface: ViewStyle = {};
