/**
 * Imitates the phone's font scale in the browser, which has none: `?fontScale=2`. Like the phone it
 * respects each text's cap for the size of the letters, but not for the height of the lines. In
 * fields it holds for both. A `fontscale` event changes the scale later.
 */
import { Dimensions, StyleSheet, Text, TextInput, type TextProps } from 'react-native';
import { createStore, useStore } from '#/base/store';

/** react-native-web makes both components with `forwardRef`, which keeps the function here. */
interface Forwarded {
  render(props: TextProps, ref: unknown): unknown;
}

const [TEXT, FIELD] = [Text, TextInput] as unknown as [Forwarded, Forwarded];

function scaled(props: TextProps, fontScale: number, isField: boolean): TextProps {
  if (props.allowFontScaling === false) return props;
  const factor = Math.min(fontScale, props.maxFontSizeMultiplier || fontScale);
  const { fontSize, lineHeight } = StyleSheet.flatten(props.style) ?? {};
  const sizes = {
    ...(fontSize && { fontSize: fontSize * factor }),
    ...(lineHeight && { lineHeight: lineHeight * (isField ? factor : fontScale) }),
  };
  return { ...props, style: [props.style, sizes] };
}

export function imitateFontScale(initial: number): void {
  const fontScale = createStore(initial);
  for (const component of [TEXT, FIELD]) {
    const { render } = component;
    component.render = function ScaledText(props, ref) {
      return render(scaled(props, useStore(fontScale), component === FIELD), ref);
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
