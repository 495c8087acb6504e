/**
 * Imitates the phone's font scale in the browser, which has none: `?fontScale=2`. Like the phone it
 * respects each text's cap, so screens need no code for it. A `fontscale` event changes it later.
 */
import { Dimensions, StyleSheet, Text, TextInput, type TextProps } from 'react-native';
import { createStore, useStore } from '#/base/store';

/** react-native-web makes both components with `forwardRef`, which keeps the function here. */
interface Forwarded {
  render(props: TextProps, ref: unknown): unknown;
}

function scaled(props: TextProps, fontScale: number): TextProps {
  if (props.allowFontScaling === false) return props;
  const factor = Math.min(fontScale, props.maxFontSizeMultiplier || fontScale);
  const { fontSize, lineHeight } = StyleSheet.flatten(props.style) ?? {};
  const sizes = {
    ...(fontSize && { fontSize: fontSize * factor }),
    ...(lineHeight && { lineHeight: lineHeight * factor }),
  };
  return { ...props, style: [props.style, sizes] };
}

export function imitateFontScale(initial: number): void {
  const fontScale = createStore(initial);
  for (const component of [Text, TextInput] as unknown as Forwarded[]) {
    const { render } = component;
    component.render = function ScaledText(props, ref) {
      return render(scaled(props, useStore(fontScale)), ref);
    };
  }
  const report = () => Object.assign(Dimensions.get('window'), { fontScale: fontScale.get() });
  report();
  Dimensions.addEventListener('change', report);
  addEventListener('fontscale', (event) => {
    fontScale.set((event as CustomEvent<number>).detail);
    // Makes react-native-web report the window's dimensions again.
    visualViewport?.dispatchEvent(new Event('resize'));
  });
}
