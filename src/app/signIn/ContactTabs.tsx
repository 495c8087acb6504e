/** Phone number or e-mail address: the two ways to sign in, as one control. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
import type { ContactKind, SignInState } from './signInState';

const LABELS = { phone: 'mob.auth.tabPhone', email: 'mob.auth.tabEmail' } as const;
const KINDS: readonly ContactKind[] = ['phone', 'email'];

export interface ContactTabsProps {
  state: Pick<SignInState, 'tab' | 'channels'>;
  onChoose(tab: ContactKind): void;
}

export function ContactTabs({ state, onChoose }: ContactTabsProps) {
  const t = useT();
  const { c, name } = useTheme();
  // What is chosen stands out by being lighter, in the dark too.
  const raised = name === 'dark' ? c['line-strong'] : c.surface;
  return (
    <View
      role="tablist"
      style={[styles.tabs, { backgroundColor: c[name === 'dark' ? 'surface-2' : 'surface-3'] }]}
    >
      {KINDS.map((kind) => {
        const isChosen = kind === state.tab;
        const isOff = state.channels?.[kind].length === 0;
        return (
          <Tap
            key={kind}
            role="tab"
            aria-selected={isChosen}
            aria-disabled={isOff}
            disabled={isOff}
            onPress={() => onChoose(kind)}
            style={[
              styles.tab,
              isChosen && [styles.chosen, { backgroundColor: raised }],
              isOff && styles.off,
            ]}
          >
            <AppText size="bodyLg" weight="600" tone={isChosen ? 'fg' : 'fg-2'}>
              {t(LABELS[kind])}
            </AppText>
          </Tap>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  tabs: { flexDirection: 'row', marginTop: 12, padding: 4, borderRadius: radius.md },
  tab: {
    flex: 1,
    minHeight: 40,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  chosen: { boxShadow: '0 1px 3px rgba(16, 16, 40, 0.14)' },
  off: { opacity: 0.4 },
});
