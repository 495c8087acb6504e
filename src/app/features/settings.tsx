/** The settings tab, and the clean-up after servers that the user removed there. */

import { useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { mergeInputs } from '#/app/inputs';
import { useEachFeature } from '#/app/panes/eachFeature';
import { useStore } from '#/base/store';
import { purgeRemovedServers } from '#/net/servers/serverPurge';
import type { SettingsScreenProps } from '#/settings/SettingsScreen';
import { lazyScreen } from '#/ui/frame/lazyScreen';

const SettingsScreen = lazyScreen(
  async () => (await import('#/settings/SettingsScreen')).SettingsScreen,
);

function SettingsPane() {
  const { session, userId } = useAccount();
  const { profile, contact } = useStore(session.state);
  const own: SettingsScreenProps = {
    profile,
    phone: contact,
    onLogout: session.signOut,
    onExitDemo: userId ? undefined : session.leaveDemo,
  };
  const added = useEachFeature((feature) => feature.useSettingsInputs);
  return <SettingsScreen {...mergeInputs<SettingsScreenProps>([own, ...added])} />;
}

export const settings: Feature = {
  startShell: () => void purgeRemovedServers(),
  tab: {
    id: 'settings',
    Pane: SettingsPane,
    emptyPane: { icon: 'gear', title: 'mob.split.settingsTitle', body: 'mob.split.settingsBody' },
  },
};
