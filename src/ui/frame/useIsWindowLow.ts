import { useWindowDimensions } from 'react-native';

const LOW_WINDOW = 480;

/** True on a phone held sideways, which has no room for what only decorates. */
export const useIsWindowLow = (): boolean => useWindowDimensions().height < LOW_WINDOW;
