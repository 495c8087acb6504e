/** Tells layouts when the system's text size leaves no room for two texts side by side. */
import { useWindowDimensions } from 'react-native';

const LARGE_FROM = 1.25;

export const useIsTextLarge = (): boolean => useWindowDimensions().fontScale >= LARGE_FROM;
