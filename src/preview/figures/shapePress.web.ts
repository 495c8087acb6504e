/**
 * In a browser, `onPress` makes react-native-svg put responder props on the element, which React
 * rejects. It also overwrites `onClick` unless `onPress` is null.
 */
export const shapePress = (onClick: () => void): object => ({ onPress: null, onClick });
