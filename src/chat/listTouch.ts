/** How the user's own hand on the message list is noticed. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void): ViewProps => ({ onTouchStart: onTouch });
