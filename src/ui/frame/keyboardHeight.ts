/** The height of the software keyboard, for lists that keep clear of it. */
import { useEffect, useState } from 'react';
import { Keyboard } from 'react-native';

const heightNow = () => (Keyboard.isVisible() ? (Keyboard.metrics?.()?.height ?? 0) : 0);

export function useKeyboardHeight(): number {
  const [height, setHeight] = useState(heightNow);
  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) =>
      setHeight(endCoordinates.height),
    );
    const hidden = Keyboard.addListener('keyboardDidHide', () => setHeight(0));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return height;
}
