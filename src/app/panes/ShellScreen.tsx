/** Runs the shell for as long as it is on screen, and shows what fits its phase. */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { createShell, ShellProvider, useShell } from '#/app/shell/shell';
import { AuthScreen } from '#/app/signIn/AuthScreen';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import { Spinner } from '#/ui/controls/Spinner';
import { Logo } from '#/ui/pictures/Logo';
import { useTheme } from '#/ui/theme/theme';
import { MainScreen } from './MainScreen';

export function ShellScreen() {
  const [shell] = useState(createShell);
  useEffect(() => shell.start(), [shell]);
  return (
    <ShellProvider value={shell}>
      <Phase />
    </ShellProvider>
  );
}

function Phase() {
  const { phase, userId } = useStore(useShell().session.state);
  // Another account finds no screen as the one before it left it.
  if (phase === 'ready') return <MainScreen key={userId} />;
  return phase === 'auth' ? <SignIn /> : <Loading />;
}

function SignIn() {
  const { session, startDemo } = useShell();
  const { signInRun, needsName } = useStore(session.state);
  const { c } = useTheme();
  return (
    <View style={[styles.screen, { backgroundColor: c.surface }]}>
      <View style={styles.column}>
        <AuthScreen
          key={signInRun}
          initialStep={needsName ? 'name' : undefined}
          onDone={session.finishSignIn}
          onDemo={startDemo}
        />
      </View>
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

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center' },
  column: { flex: 1, width: '100%', maxWidth: 480 },
  loading: { justifyContent: 'center', gap: 24 },
});
