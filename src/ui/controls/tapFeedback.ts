/** Press feedback on the phone: the system's ripple, drawn over its content. */
import type { PressableProps } from 'react-native';
import { alpha, type Palette } from '#/ui/theme/tokens';

export type Feedback = 'surface' | 'onFill' | 'none';

export function tapFeedback(
  feedback: Feedback,
  palette: Palette,
  own?: PressableProps['android_ripple'],
): object {
  if (feedback === 'none') return {};
  const color = feedback === 'onFill' ? alpha('#ffffff', 0.22) : palette['surface-3'];
  return { android_ripple: own ?? { color, foreground: true } };
}
