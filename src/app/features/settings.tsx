/** The settings tab, the alert about new sign-ins, and the clean-up after removed servers. */
import type { Account } from '#/app/account/account';
import { deleteAccount, signOut } from '#/app/account/leaving';
import { accountState, useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { mergeInputs } from '#/app/inputs';
import { useEachFeature } from '#/app/panes/eachFeature';
import { setBlocked } from '#/app/people/setBlocked';
import { watchSignIns } from '#/app/shell/signInWatch';
import { createStore, useStore } from '#/base/store';
import { chatApi } from '#/net/clients';
import { freshSignIns } from '#/net/notices/signInAlerts';
import { purgeRemovedServers } from '#/net/servers/serverPurge';
import type { NewTokenRequest } from '#/settings/developer/NewTokenSheet';
import { type SettingsPage, wantSettingsPage } from '#/settings/pageRequests';
import { createPolicy } from '#/settings/privacy/policy';
import type { SettingsScreenProps } from '#/settings/types';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { lazySheet } from '#/ui/frame/lazySheet';
import { accountDefaults } from './chatSettings';

const SettingsScreen = lazyScreen(
  async () => (await import('#/settings/SettingsScreen')).SettingsScreen,
);

const NewTokenSheet = lazySheet(
  async () => (await import('#/settings/developer/NewTokenSheet')).NewTokenSheet,
);

/**
 * The open sheet. It is kept outside the screen, which a tapped notification closes: the new token
 * is shown only once.
 */
const newToken = accountState(() => createStore<NewTokenRequest | undefined>(undefined));

function NewToken() {
  const store = newToken.use();
  const request = useStore(store);
  return request && <NewTokenSheet {...request} onClose={() => store.set(undefined)} />;
}

/** Keys the screen, so that a new one can start on a requested page. */
const generation = accountState(() => createStore(0));

/** It outlives the screen, so that queued saves finish and the next visit shows it at once. */
const policy = accountState((account) =>
  createPolicy({
    api: chatApi,
    signal: account.signal,
    onSaved: ({ storage: general = 'device', retention: generalRetention }) =>
      accountDefaults.of(account).set({ general, generalRetention }),
  }),
);

function openSettingsPage(account: Account, page: SettingsPage) {
  const { navigation } = account;
  navigation.close();
  navigation.closeProfiles();
  navigation.zoom();
  wantSettingsPage(page);
  generation.of(account).change((count) => count + 1);
  navigation.toTab('settings');
}

function SettingsPane() {
  const account = useAccount();
  const { session, userId, local } = account;
  const { profile, contact } = useStore(session.state);
  const own: SettingsScreenProps = {
    profile,
    onProfile: session.setProfile,
    phone: contact,
    policy: policy.use(),
    onLogout: () => signOut(account),
    onDeleteAccount: (password) => deleteAccount(account, password),
    onExitDemo: userId ? undefined : session.leaveDemo,
    onUnblock: (userId) => setBlocked(account, userId, false),
    onSealHistory: local?.sealExisting,
    usage: local?.usage,
    onWipe: local && account.wipeHistory,
    onNewToken: newToken.of(account).set,
  };
  const added = useEachFeature((feature) => feature.useSettingsInputs);
  const key = useStore(generation.use());
  return <SettingsScreen key={key} {...mergeInputs(own, added)} />;
}

export const settings: Feature = {
  Overlay: NewToken,
  startShell: () => void purgeRemovedServers(),
  startAccount(account) {
    const { userId, signal } = account;
    if (!userId) return;
    // The alert may still be on screen when its account has ended.
    const openDevices = () => void (signal.aborted || openSettingsPage(account, 'security'));
    account.onEnd(watchSignIns(() => freshSignIns(userId), openDevices));
  },
  tab: {
    id: 'settings',
    Pane: SettingsPane,
    emptyPane: { icon: 'gear', title: 'mob.split.settingsTitle', body: 'mob.split.settingsBody' },
  },
};
