/** Phone number or e-mail address: the two ways to sign in, as one control. */

import { View } from 'react-native';
import { useT } from '#/i18n/t';
import { Segmented } from '#/ui/choices/Segmented';
import { space } from '#/ui/theme/tokens';
import type { ContactKind, SignInState } from './signInState';

const LABELS = { phone: 'mob.auth.tabPhone', email: 'mob.auth.tabEmail' } as const;
/**
 * Sets the order of the tabs on screen.
 */
const KINDS: readonly ContactKind[] = ['phone', 'email'];

export interface ContactTabsProps {
  state: Pick<SignInState, 'tab' | 'channels'>;
  onChoose(tab: ContactKind): void;
}

export function ContactTabs({ state, onChoose }: ContactTabsProps) {
  const t = useT();
  // A tab is disabled only when its list is known to be empty: `{ phone: [], email: ['email'] }`
  // closes the phone tab. While `channels` is undefined the comparison is false, so both stay
  // open.
  const options = KINDS.map((kind) => ({
    value: kind,
    label: t(LABELS[kind]),
    disabled: state.channels?.[kind].length === 0,
  }));
  return (
    <View style={{ marginTop: space.md }}>
      <Segmented tabs options={options} value={state.tab} onChange={onChoose} />
    </View>
  );
}
