/** The app's pressable, with the same press feedback everywhere. */
import {
  Pressable,
  type PressableProps,
  type StyleProp,
  type View,
  type ViewStyle,
} from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { menuPress } from './menuPress';
import { type Feedback, tapFeedback } from './tapFeedback';

export interface TapProps extends Omit<PressableProps, 'style'> {
  /** `onFill` is for controls with an accent or other strong fill. */
  feedback?: Feedback;
  style?: StyleProp<ViewStyle> | ((state: { pressed: boolean }) => StyleProp<ViewStyle>);
  ref?: React.Ref<View>;
}

export function Tap({ feedback = 'surface', android_ripple, ...rest }: TapProps) {
  const { c } = useTheme();
  return (
    <Pressable
      {...rest}
      {...menuPress(rest.onLongPress)}
      {...tapFeedback(feedback, c, android_ripple)}
    />
  );
}
