/** The props that make a vector shape pressable. */
export const shapePress = (onPress: () => void): object => ({ onPress });
