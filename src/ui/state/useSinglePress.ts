/**
 * Ignores further presses until the first one has been rendered. A busy phone delivers both taps of
 * a double tap together, before the form that the first one saved has closed.
 */
import { useRef, useState } from 'react';

export function useSinglePress<Args extends unknown[]>(onPress: (...args: Args) => void) {
  const [renderedPresses, setRenderedPresses] = useState(0);
  const presses = useRef(0);
  return (...args: Args) => {
    if (presses.current !== renderedPresses) return;
    setRenderedPresses(++presses.current);
    onPress(...args);
  };
}
