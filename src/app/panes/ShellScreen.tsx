/** Runs the shell for as long as it is on screen, and shows what fits its phase. */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AccountProvider } from '#/app/account/useAccount';
import { FEATURES } from '#/app/features/list';
import { createShell, type Shell } from '#/app/shell/shell';
import { AuthScreen } from '#/app/signIn/AuthScreen';
import { useStore, useStorePart } from '#/base/store';
import { useT } from '#/i18n/t';
import { Spinner } from '#/ui/controls/Spinner';
import { Logo } from '#/ui/pictures/Logo';
import { useTheme } from '#/ui/theme/theme';
import { eachFeature } from './eachFeature';
import { MainScreen } from './MainScreen';

/**
 * The shell outlives sign-in and sign-out: it stays the same while the account in it comes and
 * goes, and this component swaps the screens below it.
 */
export function ShellScreen() {
  const [shell] = useState(() => createShell(FEATURES));
  // What `start` returns becomes the clean-up of the effect, so the shell stops when this screen
  // unmounts.
  useEffect(() => shell.start(), [shell]);
  const account = useStore(shell.account);
  const phase = useStorePart(shell.session.state, (state) => state.phase);
  // Without an account only the phase `auth` asks for sign-in; any other phase shows the loading
  // screen.
  if (!account) return phase === 'auth' ? <SignIn shell={shell} /> : <Loading />;
  // The key makes sure that no screen keeps state from the previous account.
  return (
    <AccountProvider key={account.userId} value={account}>
      <MainScreen />
    </AccountProvider>
  );
}

/**
 * A changed `signInRun` mounts `AuthScreen` afresh, dropping what was typed. The overlays here
 * stand outside `AccountProvider`, so they can't read an account as those in `MainScreen` do.
 */
function SignIn({ shell: { session, features } }: { shell: Shell }) {
  const { signInRun, needsName } = useStore(session.state);
  const { c } = useTheme();
  return (
    <View style={[styles.screen, { backgroundColor: c.surface }]}>
      <View style={styles.column}>
        <AuthScreen
          key={signInRun}
          initialStep={needsName ? 'name' : undefined}
          onDone={session.finishSignIn}
          onDemo={session.startDemo}
        />
      </View>
      {eachFeature(features, ({ SignedOutOverlay }) => SignedOutOverlay && <SignedOutOverlay />)}
    </View>
  );
}

function Loading() {
  const t = useT();
  const { c } = useTheme();
  return (
    <View
      aria-busy
      aria-label={t('shared.ui.loading')}
      style={[styles.screen, styles.loading, { backgroundColor: c.surface }]}
    >
      <Logo size={72} />
      <Spinner color={c.accent} />
    </View>
  );
}

/**
 * In a window 1000 wide the column stops at 480 and is centred; at 390 it fills the width.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center' },
  column: { flex: 1, width: '100%', maxWidth: 480 },
  loading: { justifyContent: 'center', gap: 24 },
});
