/** The settings tab: who is signed in, how the app looks and speaks, and the way out. */

import { useState } from 'react';
import { useT } from '#/i18n/t';
import { forgetAppLock } from '#/lock/appLock';
import { hasOtherSession } from '#/net/servers/serverMarks';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Body } from '#/ui/frame/Body';
import { Screen } from '#/ui/frame/Screen';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { LanguageSection } from './LanguageSection';
import { type Profile, ProfileCard } from './ProfileCard';
import { ServerSettings } from './servers/ServerSettings';
import { useServerPicker } from './servers/serverPicker';
import { ThemeSection } from './ThemeSection';

export interface SettingsScreenProps {
  profile: Profile;
  /** The phone number or e-mail address of the account; missing in the demo. */
  phone?: string;
  onLogout(): Promise<void>;
  /** In the demo. */
  onExitDemo?(): void;
}

export function SettingsScreen({ profile, phone, onLogout, onExitDemo }: SettingsScreenProps) {
  const t = useT();
  return (
    <Screen title={t('mob.settings.title')}>
      <Body gap="xl" contentContainerStyle={{ paddingTop: 0 }}>
        <ProfileCard profile={profile} phone={phone} />
        <ThemeSection />
        <LanguageSection />
        <Servers />
        {phone !== undefined && <SignOut onLogout={onLogout} />}
        {onExitDemo && <DemoNote onExitDemo={onExitDemo} />}
      </Body>
    </Screen>
  );
}

function Servers() {
  const t = useT();
  const isOffered = useServerPicker();
  if (!isOffered) return null;
  return (
    <RowGroup bare title={t('mob.settings.server')}>
      <ServerSettings />
    </RowGroup>
  );
}

function SignOut({ onLogout }: Pick<SettingsScreenProps, 'onLogout'>) {
  const t = useT();
  /** The server is told first, which takes a moment. */
  const [isLeaving, setLeaving] = useState(false);
  async function ask() {
    const [title, body] = [t('mob.settings.logoutTitle'), t('mob.settings.logoutBody')];
    if (!(await confirmAsk(title, body, t('mob.settings.logout'), { destructive: true }))) return;
    // The lock still guards the accounts of other servers.
    if (!hasOtherSession()) void forgetAppLock();
    setLeaving(true);
    await onLogout();
    setLeaving(false);
  }
  return (
    <RowGroup title={t('mob.settings.account')}>
      <ListRow
        icon="logout"
        tone="danger"
        title={t('mob.settings.logout')}
        busy={isLeaving}
        onPress={ask}
      />
    </RowGroup>
  );
}

function DemoNote({ onExitDemo }: { onExitDemo(): void }) {
  const t = useT();
  return (
    <Card>
      <AppText tone="fg-2" cap="none">
        {t('mob.settings.demoNote')}
      </AppText>
      <Button label={t('mob.settings.demoSignIn')} onPress={onExitDemo} />
    </Card>
  );
}
