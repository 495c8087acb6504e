/**
 * With `onPress`, react-native-svg puts responder props on the DOM element, which React warns
 * about. It passes `onClick` through only when `onPress` is null.
 */
export const shapePress = (onClick: () => void): object => ({
  onPress: null,
  onClick,
  cursor: 'pointer',
});
