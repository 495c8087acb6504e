/** The settings tab: who is signed in, how the app looks and speaks, and the way out. */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '#/i18n/t';
import { forgetAppLock } from '#/lock/appLock';
import { hasOtherSession } from '#/net/servers/serverMarks';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { Screen } from '#/ui/frame/Screen';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';
import { LanguageSection } from './LanguageSection';
import { type Profile, ProfileCard } from './ProfileCard';
import { Section, SectionCard } from './Section';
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
  const { bottom } = useSafeAreaInsets();
  return (
    <Screen title={t('mob.settings.title')}>
      <ScrollView contentContainerStyle={[styles.content, { paddingBottom: bottom + 24 }]}>
        <ProfileCard profile={profile} phone={phone} />
        <ThemeSection />
        <LanguageSection />
        <Servers />
        {phone !== undefined && <SignOut onLogout={onLogout} />}
        {onExitDemo && <DemoNote onExitDemo={onExitDemo} />}
      </ScrollView>
    </Screen>
  );
}

function Servers() {
  const t = useT();
  const isOffered = useServerPicker();
  if (!isOffered) return null;
  return (
    <Section isBare title={t('mob.settings.server')}>
      <ServerSettings />
    </Section>
  );
}

function SignOut({ onLogout }: Pick<SettingsScreenProps, 'onLogout'>) {
  const t = useT();
  const { c } = useTheme();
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
    <Section title={t('mob.settings.account')}>
      <Tap
        role="button"
        aria-busy={isLeaving}
        disabled={isLeaving}
        onPress={ask}
        style={styles.signOut}
      >
        {isLeaving ? (
          <Spinner size={22} color={c.danger} />
        ) : (
          <Icon name="logout" color={c.danger} />
        )}
        <AppText size="input" weight="600" tone="danger">
          {t('mob.settings.logout')}
        </AppText>
      </Tap>
    </Section>
  );
}

function DemoNote({ onExitDemo }: { onExitDemo(): void }) {
  const t = useT();
  return (
    <SectionCard>
      <View style={styles.demo}>
        <AppText size="body" tone="fg-2" cap="none" style={styles.note}>
          {t('mob.settings.demoNote')}
        </AppText>
        <Button label={t('mob.settings.demoSignIn')} onPress={onExitDemo} />
      </View>
    </SectionCard>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 16, gap: 22 },
  signOut: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
  demo: { gap: 14, padding: 16 },
  note: { lineHeight: 21 },
});
