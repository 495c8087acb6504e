/** Press feedback in the browser: an overlay from the page's style sheet. */
import type { PressableProps } from 'react-native';
import type { Palette } from '#/ui/theme/tokens';

export type Feedback = 'surface' | 'onFill' | 'none';

export function tapFeedback(
  feedback: Feedback,
  _palette: Palette,
  _own?: PressableProps['android_ripple'],
): object {
  return feedback === 'none' ? {} : { dataSet: { tap: feedback } };
}
