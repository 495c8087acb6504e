/**
 * Fills its parent and keeps its content above the software keyboard. It measures its own place in
 * the window, so banners and bars above or below it need no offsets.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react';
import { Keyboard, type StyleProp, View, type ViewStyle } from 'react-native';
import { useTextScale } from '#/ui/theme/largeText';
import { usePaneShown } from './TabPane';

/** A field with its label, a header and a footer need this much at the normal text size. */
const ROOMY_HEIGHT = 240;

/** The height above the keyboard; infinite while it is hidden. */
const Room = createContext(Number.POSITIVE_INFINITY);

/** Whether the keyboard leaves so little room that footers and notices give way to the field. */
export const useHasLittleRoom = (): boolean => useContext(Room) < ROOMY_HEIGHT * useTextScale();

/**
 * Whether headers give way too, as on a phone held sideways. The text size doesn't count, because
 * it makes a header hardly higher, and an upright phone always has room for one.
 */
export const useHasRoomForFieldOnly = (): boolean => useContext(Room) < ROOMY_HEIGHT;

export interface KeyboardSafeProps {
  /** Padding at the bottom of the content that the keyboard may cover, such as the safe-area inset. */
  coverable?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function KeyboardSafe({ coverable = 0, style, children }: KeyboardSafeProps) {
  const frame = useRef<View>(null);
  const openKeyboardTop = useKeyboardTop();
  // A hidden pane lies far below the window. Padding it by that place would move its end further
  // down, and each measurement would lead to the next.
  const keyboardTop = usePaneShown() ? openKeyboardTop : undefined;
  const [frameTop, setFrameTop] = useState(0);
  const [frameBottom, setFrameBottom] = useState(0);
  const measure = useCallback(() => {
    if (keyboardTop === undefined) return;
    frame.current?.measure((_x, _y, _width, height, _pageX, pageY) => {
      setFrameTop(pageY || 0);
      setFrameBottom(pageY + height || 0);
    });
  }, [keyboardTop]);
  useEffect(measure, [measure]);
  const covered = keyboardTop === undefined ? 0 : frameBottom - coverable - keyboardTop;
  const room = keyboardTop === undefined ? Number.POSITIVE_INFINITY : keyboardTop - frameTop;
  return (
    <View
      ref={frame}
      onLayout={measure}
      style={[{ flex: 1 }, style, { paddingBottom: Math.max(0, covered) }]}
    >
      <Room.Provider value={room}>{children}</Room.Provider>
    </View>
  );
}

/** Where the keyboard begins in the window; undefined while it is hidden. */
function useKeyboardTop(): number | undefined {
  const [top, setTop] = useState(() =>
    Keyboard.isVisible() ? Keyboard.metrics()?.screenY : undefined,
  );
  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', (event) =>
      setTop(event.endCoordinates.screenY),
    );
    const hidden = Keyboard.addListener('keyboardDidHide', () => setTop(undefined));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return top;
}
