/**
 * The wrapper of every overlay. Nothing of the app shows through the app lock, the call screen
 * covers all other overlays, and the back button closes the keyboard before the overlay.
 */
import { useContext, useEffect, useRef } from 'react';
import { Keyboard, type ModalProps, StyleSheet, View } from 'react-native';
import { SafeAreaListener } from 'react-native-safe-area-context';
import { useAppHidden, useAppLocked } from '#/lock/appLock';
import { appLife } from '#/platform/appLife';
import { reportWindowInsets } from '#/ui/frame/useWindowInsets';
import { useReducedMotion, useTheme } from '#/ui/theme/theme';
import { CallLayer, useCallCovering } from './callCovering';
import { KeptState, useKeptValues } from './keptState';
import { useLeftoverWindow } from './leftoverWindow';
import { WindowModal } from './WindowModal';

/** The modal props that all sheets and dialogs share. */
export const overWindow: Partial<ModalProps> = {
  transparent: true,
  animationType: 'fade',
  statusBarTranslucent: true,
  navigationBarTranslucent: true,
  supportedOrientations: ['portrait', 'landscape'],
};

export interface AppModalProps extends ModalProps {
  /** Only for the lock screen, which nothing may hide. */
  isLockScreen?: boolean;
}

export function AppModal({
  isLockScreen = false,
  visible = true,
  animationType,
  onRequestClose,
  children,
  ...rest
}: AppModalProps) {
  const locked = useAppLocked();
  const covered = useCallCovering();
  const isCallOver = useLeftoverWindow();
  const inCall = useContext(CallLayer);
  const reduced = useReducedMotion();
  const keyboardOpen = useKeyboardOpen();
  const isHidden = !isLockScreen && (locked || isCallOver || (covered && !inCall));
  const shown = visible === true && !isHidden;
  const kept = useKeptValues(visible === true, isHidden);
  const back = useBack(shown, () => {
    if (keyboardOpen.current) Keyboard.dismiss();
    else onRequestClose?.({} as Parameters<typeof onRequestClose>[0]);
  });
  return (
    <WindowModal
      {...rest}
      visible={shown}
      animationType={reduced ? 'none' : animationType}
      onRequestClose={back}
    >
      <SafeAreaListener
        style={StyleSheet.absoluteFill}
        pointerEvents="none"
        onChange={({ insets }) => reportWindowInsets(insets)}
      />
      <KeptState value={kept}>
        {isLockScreen ? children : <HiddenWhileAway>{children}</HiddenWhileAway>}
      </KeptState>
    </WindowModal>
  );
}

/** On the phone a modal has a window of its own, above everything that hides the app. */
function HiddenWhileAway({ children }: Pick<ModalProps, 'children'>) {
  const { c } = useTheme();
  const isHidden = useAppHidden();
  return (
    <View collapsable={false} aria-hidden={isHidden} style={styles.fill}>
      {children}
      {/* Making the content transparent would leave a playing video visible. */}
      {isHidden && <View style={[StyleSheet.absoluteFill, { backgroundColor: c.surface }]} />}
    </View>
  );
}

/**
 * Android sends the back button to the modal itself. A browser's history back arrives through the
 * app's back handlers instead, so an open overlay registers there, ahead of the screens.
 */
function useBack(shown: boolean, onBack: () => void): () => void {
  const latest = useRef(onBack);
  latest.current = onBack;
  useEffect(() => {
    if (!shown) return;
    return appLife.onBack(() => {
      latest.current();
      return true;
    });
  }, [shown]);
  return onBack;
}

function useKeyboardOpen() {
  const open = useRef(false);
  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', () => {
      open.current = true;
    });
    const hidden = Keyboard.addListener('keyboardDidHide', () => {
      open.current = false;
    });
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return open;
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
