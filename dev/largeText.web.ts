/**
 * Imitates the phone's font scale in the browser, which has none: `?fontScale=2` in development.
 * Like the phone it respects each text's cap, so screens need no code for it.
 */
import { Dimensions, StyleSheet, Text, TextInput, type TextProps } from 'react-native';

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

export function imitateFontScale(fontScale: number): void {
  for (const component of [Text, TextInput] as unknown as Forwarded[]) {
    const { render } = component;
    component.render = (props, ref) => render(scaled(props, fontScale), ref);
  }
  const report = () => Object.assign(Dimensions.get('window'), { fontScale });
  report();
  Dimensions.addEventListener('change', report);
}
