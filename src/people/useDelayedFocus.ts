import { useEffect, useRef } from 'react';
import { TextInput } from 'react-native';

/** By then the menu that led here has closed. A keyboard that opens earlier makes the screen jump. */
const FOCUS_AFTER_MS = 350;

/** react-native-web has only the older of the two names. */
const focusedField = (): unknown =>
  (TextInput.State.currentlyFocusedInput ?? TextInput.State.currentlyFocusedField).call(
    TextInput.State,
  );

/** The ref for a field that takes the focus shortly after `isWanted` becomes true. */
export function useDelayedFocus(isWanted: boolean, onFocused?: () => void) {
  const field = useRef<TextInput>(null);
  const done = useRef(onFocused);
  done.current = onFocused;
  useEffect(() => {
    if (!isWanted) return undefined;
    const timer = setTimeout(() => {
      // A user who has chosen a field meanwhile may be typing there already.
      if (!focusedField()) field.current?.focus();
      done.current?.();
    }, FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isWanted]);
  return field;
}
