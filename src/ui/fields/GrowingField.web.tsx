/**
 * A browser's text area keeps its height whatever is in it, so it is measured after every change.
 * Enter runs `onEnter`; with Shift, or on a touch device, it starts a new line. Beside a hardware
 * keyboard the field takes the focus when it appears, unless `autoFocus` says otherwise.
 */

import { type RefObject, useEffect, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import {
  type NativeSyntheticEvent,
  TextInput,
  type TextInputKeyPressEventData,
  useWindowDimensions,
} from 'react-native';
import { clamp } from '#/base/clamp';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { escapeKey } from '#/ui/overlays/escapeKey';
import { whenUncovered } from '#/ui/overlays/modalStack.web';
import type { GrowingFieldProps } from './GrowingField.types';

type KeyPress = NativeSyntheticEvent<TextInputKeyPressEventData>;
type Area = RefObject<HTMLTextAreaElement | null>;

const focusWhenFree = ({ current: node }: Area) =>
  whenUncovered(node, () => node?.focus({ preventScroll: true }));

function fitToText({ current: node }: Area, minHeight: number, maxHeight: number): void {
  if (!node) return;
  // `scrollHeight` never reports less than the current height, so collapse the field first.
  // The margin holds its place meanwhile, or a page around it would lose its scroll position.
  node.style.marginBottom = node.style.height;
  node.style.height = '0px';
  const height = clamp(node.scrollHeight, minHeight, maxHeight);
  node.style.height = `${height}px`;
  node.style.marginBottom = '';
  node.style.overflowY = node.scrollHeight > maxHeight ? 'auto' : 'hidden';
}

function onWidthChange({ current: node }: Area, listener: () => void) {
  if (!node) return undefined;
  let width = node.offsetWidth;
  const observer = new ResizeObserver(() => {
    if (node.offsetWidth === width) return;
    width = node.offsetWidth;
    // Resizing the observed element inside this callback would be reported as an error.
    requestAnimationFrame(listener);
  });
  observer.observe(node);
  return () => observer.disconnect();
}

export function GrowingField({
  ref,
  minHeight,
  maxHeight,
  onEnter,
  onTab,
  onEscape = () => false,
  style,
  ...rest
}: GrowingFieldProps) {
  const area: Area = useRef(null);
  useImperativeHandle(ref, () => ({ focus: () => focusWhenFree(area) }), []);
  const { fontScale } = useWindowDimensions();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text or size may need another height.
  useLayoutEffect(
    () => fitToText(area, minHeight, maxHeight),
    [rest.value, fontScale, minHeight, maxHeight],
  );
  useEffect(
    () => onWidthChange(area, () => fitToText(area, minHeight, maxHeight)),
    [minHeight, maxHeight],
  );

  const takesFocus = useRef(rest.autoFocus ?? hasKeyboard());
  useEffect(() => {
    if (takesFocus.current) focusWhenFree(area);
  }, []);

  function onKeyPress(event: KeyPress) {
    const key = event.nativeEvent as unknown as KeyboardEvent;
    // During IME composition, Enter and Tab belong to the input method.
    if (key.shiftKey || key.isComposing) return;
    if (key.key === 'Tab' && onTab?.()) event.preventDefault();
    const submits = hasKeyboard() || rest.submitBehavior === 'submit';
    if (key.key !== 'Enter' || !submits || !onEnter) return;
    event.preventDefault();
    onEnter();
  }

  return (
    <TextInput
      {...rest}
      ref={(node) => {
        area.current = node as unknown as HTMLTextAreaElement | null;
      }}
      multiline
      onKeyPress={onKeyPress}
      {...escapeKey(onEscape)}
      style={style}
    />
  );
}
