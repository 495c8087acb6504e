/** Deletes every conversation that this device keeps, after a confirmation. */
import { useT } from '#/i18n/t';
import { wipeWarning } from '#/model/chats/chatSettingTexts';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';

export function WipeHistoryCard({ onWipe }: { onWipe(): Promise<void> }) {
  const t = useT();
  const { run, busy } = useAction();
  const title = t('mob.settings.wipeTitle');

  // The outcome is reported here, so that the user hears of it even after leaving the page.
  const wipe = () =>
    onWipe().then(
      () => toast(t('mob.settings.wiped')),
      () => Alert.alert(title, t('mob.settings.wipeFailed')),
    );
  async function ask() {
    const label = t('mob.settings.wipeOk');
    if (await confirmAsk(title, wipeWarning(), label, { destructive: true })) await run(wipe);
  }

  return (
    <RowGroup title={t('mob.settings.deviceHistory')}>
      <ListRow
        icon="trash"
        tone="danger"
        title={t(busy ? 'mob.settings.wiping' : 'mob.settings.wipe')}
        busy={busy}
        onPress={ask}
      />
    </RowGroup>
  );
}
