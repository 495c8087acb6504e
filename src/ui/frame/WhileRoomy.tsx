/** For footers and notices: hides its content while the keyboard leaves hardly room for a field. */
import { View, type ViewProps } from 'react-native';
import { useHasLittleRoom } from './KeyboardSafe';

/** The content stays mounted, so it keeps its state. */
export function WhileRoomy({ style, ...rest }: ViewProps) {
  const isHidden = useHasLittleRoom();
  return <View {...rest} style={[style, isHidden && { display: 'none' }]} />;
}
