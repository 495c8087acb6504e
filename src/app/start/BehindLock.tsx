/**
 * Hides the app while it is locked, or may be once the user returns, and in the floating window that
 * an ended call leaves open. It stays mounted. The lock screen lies above it.
 */
import { type ReactNode, useEffect } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { useT } from '#/i18n/t';
import { useAppHidden, useAppLocked } from '#/lock/appLock';
import { appLife } from '#/platform/appLife';
import { LockScreen } from '#/settings/lock/LockScreen';
import { AppText } from '#/ui/controls/AppText';
import { useLeftoverWindow } from '#/ui/overlays/leftoverWindow';
import { useTheme } from '#/ui/theme/theme';
import { colors } from '#/ui/theme/tokens';

export function BehindLock({ children }: { children: ReactNode }) {
  const { c } = useTheme();
  const isLocked = useAppLocked();
  const isCallOver = useLeftoverWindow();
  const isHidden = useAppHidden() || isCallOver;
  useEffect(() => {
    // The lock screen needs no chat list, so the splash need not wait for one.
    if (isLocked) appLife.splash.hide();
  }, [isLocked]);
  return (
    <View style={[styles.fill, { backgroundColor: c.surface }]}>
      {/* The lock screen has a window of its own, which may appear a frame later than this one. */}
      <View
        collapsable={false}
        aria-hidden={isHidden}
        style={[styles.fill, isHidden && styles.hidden]}
      >
        {children}
      </View>
      {isCallOver ? <CallEnded /> : isLocked && <LockScreen />}
    </View>
  );
}

/** Looks like the call that the window showed before. */
function CallEnded() {
  const t = useT();
  return (
    <View style={styles.callEnded}>
      <AppText cap="chrome" style={styles.callEndedText}>
        {t('shared.call.ended')}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  // `visibility` keeps the Tab key of browsers out; the phone ignores it.
  hidden: { opacity: 0, pointerEvents: 'none', visibility: 'hidden' } as ViewStyle,
  callEnded: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'center',
    backgroundColor: colors.dark.bg,
  },
  callEndedText: { color: colors.dark.fg, textAlign: 'center' },
});
