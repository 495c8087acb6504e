/**
 * `autoFocus` that also works in a window which is still opening. Android gives a field there the
 * focus without the keyboard, and React Native then ignores a second request.
 */
import { type Ref, useContext, useEffect, useImperativeHandle, useRef, useState } from 'react';
import type { TextInput } from 'react-native';
import { WindowFocus } from '#/ui/overlays/windowFocus';

/** The props for the field; `ref` is the caller's own. */
export function useAutoFocus(autoFocus = false, ref?: Ref<TextInput>) {
  const canFocus = useContext(WindowFocus);
  const [mustWait] = useState(autoFocus && !canFocus);
  const field = useRef<TextInput>(null);
  useImperativeHandle(ref, () => field.current!, []);
  useEffect(() => {
    if (mustWait && canFocus) field.current?.focus();
  }, [mustWait, canFocus]);
  return { autoFocus: autoFocus && !mustWait, ref: field };
}
