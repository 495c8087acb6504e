/** Hides its content while the keyboard leaves hardly room for a field. */
import { View, type ViewProps } from 'react-native';
import { useHasLittleRoom, useHasRoomForFieldOnly } from './KeyboardSafe';

/** For footers and notices. The content stays mounted, so it keeps its state. */
export function WhileRoomy(props: ViewProps) {
  return <Hideable {...props} isHidden={useHasLittleRoom()} />;
}

/** For headers, which give way last. The user gets them back by closing the keyboard. */
export function HeaderWhileRoomy(props: ViewProps) {
  return <Hideable {...props} isHidden={useHasRoomForFieldOnly()} />;
}

const Hideable = ({ isHidden, style, ...rest }: ViewProps & { isHidden: boolean }) => (
  <View {...rest} style={[style, isHidden && { display: 'none' }]} />
);
