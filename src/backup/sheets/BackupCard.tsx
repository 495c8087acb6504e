/** The settings' entries for making a backup, restoring one and getting history from another device. */
import { useT } from '#/i18n/t';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';

/**
 * Three press handlers and nothing else: the card keeps no state of its own, so whoever renders it
 * decides what opens after a press.
 */
export interface BackupCardProps {
  onCreate(): void;
  onRestore(): void;
  onGetHistory(): void;
}

/**
 * The first two rows work with a backup file. The third belongs to the transfer between devices,
 * which is why its texts come from the shared.historySend keys instead of shared.backup.
 */
export function BackupCard({ onCreate, onRestore, onGetHistory }: BackupCardProps) {
  const t = useT();
  return (
    <RowGroup title={t('shared.backup.title')} help={t('shared.backup.footer')}>
      <ListRow
        chevron
        icon="upload"
        title={t('shared.backup.create')}
        subtitle={t('shared.backup.createDesc')}
        onPress={onCreate}
      />
      <ListRow
        chevron
        icon="download"
        title={t('shared.backup.restore')}
        subtitle={t('shared.backup.restoreDesc')}
        onPress={onRestore}
      />
      <ListRow
        chevron
        icon="devices"
        title={t('shared.historySend.get')}
        subtitle={t('shared.historySend.getDesc')}
        onPress={onGetHistory}
      />
    </RowGroup>
  );
}
