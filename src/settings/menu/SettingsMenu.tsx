/** The first view of the settings: who is signed in, the pages, and signing out. */
import { useT } from '#/i18n/t';
import type { SettingsPage } from '#/settings/pageRequests';
import { offeredPages, PAGES, pageDescriptionKey, pageTitleKey } from '#/settings/pages';
import type { SettingsScreenProps } from '#/settings/types';
import { useUpdate } from '#/settings/update/appUpdates';
import { availableText } from '#/settings/update/updateTexts';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';
import { ProfileCard } from './ProfileCard';

/**
 * `phone` tells a signed-in account from the demo: with it the menu offers the full set of pages
 * and the sign-out row, without it a short list. `onExitDemo` is tested separately and brings the
 * demo note.
 */
export function SettingsMenu(props: SettingsScreenProps & { onOpen(page: SettingsPage): void }) {
  const { profile, phone, onLogout, onExitDemo, onOpen } = props;
  const t = useT();
  const update = availableText(useUpdate());
  // A pending update replaces the usual description of the about page, so it shows in the menu
  // without opening that page. `update` must be falsy when there is nothing to report.
  const description = (page: SettingsPage) =>
    page === 'about' && update ? (
      <Muted tone="accent">{update}</Muted>
    ) : (
      t(pageDescriptionKey(page))
    );
  return (
    <>
      <ProfileCard profile={profile} phone={phone} onPress={() => onOpen('account')} />
      <RowGroup>
        {offeredPages(phone !== undefined).map((page) => (
          <ListRow
            key={page}
            icon={PAGES[page].icon}
            title={t(pageTitleKey(page))}
            subtitle={description(page)}
            onPress={() => onOpen(page)}
          />
        ))}
      </RowGroup>
      {phone !== undefined && <SignOut onLogout={onLogout} />}
      {onExitDemo && <DemoNote onExitDemo={onExitDemo} />}
    </>
  );
}

/**
 * A component of its own, so the busy state of signing out redraws this group and not the whole
 * menu.
 */
function SignOut({ onLogout }: Pick<SettingsScreenProps, 'onLogout'>) {
  const t = useT();
  const leaving = useAction();
  const label = t('mob.settings.logout');
  async function ask() {
    const [title, body] = [t('mob.settings.logoutTitle'), t('mob.settings.logoutBody')];
    // `leaving.run` starts only after the user agrees, so the row isn't busy while the question is
    // open. Declining does nothing.
    if (await confirmAsk(title, body, label, { destructive: true })) await leaving.run(onLogout);
  }
  return (
    <RowGroup title={t('mob.settings.account')}>
      <ListRow icon="logout" tone="danger" title={label} busy={leaving.busy} onPress={ask} />
    </RowGroup>
  );
}

/**
 * Shown only when the caller passes `onExitDemo`. The button calls it directly, with no question
 * first.
 */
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
