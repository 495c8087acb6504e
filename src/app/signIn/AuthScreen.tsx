/** The sign-in screen. Its state is dropped when it closes, so it starts empty the next time. */

import { useEffect } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import { formatPhone } from '#/model/people/contactInput';
import { appLife } from '#/platform/appLife';
import { ServerChip } from '#/settings/servers/ServerChip';
import { useServerPicker } from '#/settings/servers/serverPicker';
import { AppText } from '#/ui/controls/AppText';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { Logo } from '#/ui/pictures/Logo';
import { space } from '#/ui/theme/tokens';
import { CodeStep } from './CodeStep';
import { ContactStep } from './ContactStep';
import { NameStep } from './NameStep';
import { PasswordStep } from './PasswordStep';
import { channelOf, contactOf, type SignInState, type SignInStep } from './signInState';
import { channelName } from './signInTexts';
import { TextLink } from './stepParts';
import { useFieldInView } from './useFieldInView';
import { useSignIn } from './useSignIn';

export interface AuthScreenProps {
  /** Called with the account's name once the user is signed in. */
  onDone(name: string): void;
  /**
   * Reached only through the link that shows while `state.offersDemo` is true.
   */
  onDemo(): void;
  /** For an account that was signed in before it had a name. */
  initialStep?: SignInStep;
}

/**
 * Looked up by `state.step`, so each step needs an entry with its title and its component.
 */
const STEPS = {
  phone: { title: 'mob.auth.titlePhone', Step: ContactStep },
  code: { title: 'mob.auth.titleCode', Step: CodeStep },
  twostep: { title: 'shared.twoStep.title', Step: PasswordStep },
  name: { title: 'mob.auth.titleName', Step: NameStep },
} as const;

const PADDING = space.xl;

/** About the height of the tallest step. Centring each step by its own would move the logo. */
const CONTENT_HEIGHT = 640;

/**
 * `useSignIn` holds the state and the actions; this component picks the step and hands both down
 * to it. The heading, the intro and the step all follow from `state.step`, so they change
 * together.
 */
export function AuthScreen({ onDone, onDemo, initialStep }: AuthScreenProps) {
  const t = useT();
  const insets = useSafeAreaInsets();
  const { height } = useWindowDimensions();
  // Centres the content on a tall window and keeps it clear of the top inset on a short one. A
  // height of 840 gives (840 - 640) / 2 = 100, unless the inset and padding need more; a height of
  // 600 gives -20, so the inset and padding win.
  const top = Math.max(insets.top + PADDING, (height - CONTENT_HEIGHT) / 2);
  const signIn = useSignIn(onDone, initialStep);
  const state = useStore(signIn.state);
  // One call serves both sides: `scrollProps` goes to the scroll view and the rest to the step
  // inside it. Splitting them over two calls would break the link between the field and the view
  // that scrolls it.
  const { scrollProps, ...inView } = useFieldInView(state.message);
  // `onBack` returns the function that removes the handler, which React runs as the cleanup when
  // the screen closes.
  useEffect(() => appLife.onBack(signIn.back), [signIn]);
  const { title, Step } = STEPS[state.step];
  // With `handled`, a tap on a button works while the keyboard is open; by default the first tap
  // would only close the keyboard. The server can be chosen only in the phone step, before a code
  // has been asked for.
  return (
    <KeyboardSafe>
      <ScrollView
        {...scrollProps}
        role="main"
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[
          styles.column,
          { paddingTop: top, paddingBottom: insets.bottom + PADDING },
        ]}
      >
        <View style={styles.logo}>
          <Logo size={72} />
        </View>
        <AppText heading={1} size={24} weight="700" style={styles.title}>
          {t(title)}
        </AppText>
        <AppText size="input" tone="fg-2" cap="none" style={styles.intro}>
          {introOf(state, t)}
        </AppText>
        <Step key={state.step} signIn={signIn} state={state} inView={inView} />
        {state.offersDemo && <TextLink label={t('mob.auth.demo')} onPress={onDemo} />}
        {state.step === 'phone' && <ServerChoice />}
      </ScrollView>
    </KeyboardSafe>
  );
}

/**
 * The first three steps return early, so the text below them is for the code step alone.
 */
function introOf(state: SignInState, t: ReturnType<typeof useT>): string {
  if (state.step === 'phone') return t('mob.auth.introPhone');
  if (state.step === 'twostep') return t('shared.twoStep.intro');
  if (state.step === 'name') return t('mob.auth.introName');
  // Non-breaking spaces keep the phone number on one line.
  const to = formatPhone(contactOf(state)).replaceAll(' ', '\u00a0');
  const channel = channelOf(state);
  // Without a known channel the text names only where the code went.
  return channel
    ? t('mob.auth.introCodeVia', { channel: channelName(channel), to })
    : t('mob.auth.introCode', { to });
}

/**
 * A component of its own, so that its hook runs only while the phone step shows it. Called in
 * `AuthScreen` under that condition, the hook would break React's rule of a fixed order.
 */
function ServerChoice() {
  return useServerPicker() ? <ServerChip /> : null;
}

/**
 * `flexGrow` lets short content fill the window, while taller content can still grow past it and
 * scroll.
 */
const styles = StyleSheet.create({
  column: { flexGrow: 1, paddingHorizontal: PADDING },
  logo: { alignItems: 'center' },
  title: { marginTop: space.lg, textAlign: 'center' },
  intro: {
    maxWidth: 340,
    marginTop: space.sm,
    marginBottom: space.md,
    alignSelf: 'center',
    textAlign: 'center',
  },
});
