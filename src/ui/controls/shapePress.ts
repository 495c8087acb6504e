/** The props that make an SVG shape tappable. */
export const shapePress = (onPress: () => void): object => ({ onPress });
