/** The app's version, its pages on the web, updates, and the list of servers where it is offered. */
import { StyleSheet } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { device } from '#/platform/device';
import { ServerSettings } from '#/settings/servers/ServerSettings';
import { useServerPicker } from '#/settings/servers/serverPicker';
import { installedBuild } from '#/settings/update/appUpdates';
import { UpdateCard } from '#/settings/update/UpdateCard';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Stack } from '#/ui/layout/stacks';
import { CHANGELOG_URL, legalUrls } from '#/ui/links/legalLinks';
import { openPage } from '#/ui/links/links';
import { Alert } from '#/ui/overlays/dialogs';
import { Logo } from '#/ui/pictures/Logo';
import { space } from '#/ui/theme/tokens';

/**
 * The brand with its version comes first, then links to web pages, the update card and, if
 * `useServerPicker` allows it, the server settings. The legal addresses depend on the locale,
 * while the changelog has a single address. Each link row opens its own page and passes a failure
 * to its handler: this alert for the changelog, nothing for the others.
 */
const alertNoChangelog = () =>
  Alert.alert(t('shared.changelog.title'), t('shared.changelog.openFailed'));

/** A page fails to open only on a phone without any browser. */
const ignoreMissingBrowser = () => {};

/**
 * `useLocale` does more than pick the addresses. `t` is a plain import here, not a hook, so this
 * call is what ties the page's texts to a change of language.
 */
export function AboutPage() {
  const { terms, privacy, licenses, help } = legalUrls(useLocale());
  // An empty version is turned into `false` by `!!`, since React Native refuses a bare string
  // outside a text. The build is compared with `null` instead, so a build of 0 would still be
  // shown.
  return (
    <>
      <Stack gap="xs" style={styles.brand}>
        <Logo size={64} />
        <AppText size="title" weight="600">
          Quelmor
        </AppText>
        {!!device.appVersion && (
          <Muted>{t('mob.settings.version', { version: device.appVersion })}</Muted>
        )}
        {installedBuild !== null && (
          <Muted>{t('mob.update.build', { build: String(installedBuild) })}</Muted>
        )}
      </Stack>
      <RowGroup>
        <WebLink label="shared.changelog.title" address={CHANGELOG_URL} onFail={alertNoChangelog} />
        <WebLink label="web.onb.set.about.tos" address={terms} />
        <WebLink label="web.onb.set.about.privacy" address={privacy} />
        <WebLink label="web.onb.set.about.oss" address={licenses} />
        <WebLink label="web.onb.set.about.help" address={help} />
      </RowGroup>
      <UpdateCard />
      <ServerPickerSection />
    </>
  );
}

/**
 * The promise of `openPage` is caught here because nobody awaits it; without a handler, a failure
 * would become an unhandled rejection.
 */
function WebLink(props: { label: TextKey; address: string; onFail?(): void }) {
  const { label, address, onFail = ignoreMissingBrowser } = props;
  return (
    <ListRow title={t(label)} endIcon="external" onPress={() => openPage(address).catch(onFail)} />
  );
}

/**
 * The check comes before the group is built, so no heading without content is left when the picker
 * is off.
 */
function ServerPickerSection() {
  if (!useServerPicker()) return null;
  return (
    <RowGroup bare title={t('mob.settings.server')}>
      <ServerSettings />
    </RowGroup>
  );
}

const styles = StyleSheet.create({ brand: { alignItems: 'center', paddingTop: space.sm } });
