/** The settings' entries for making a backup, restoring one and getting history from another device. */
import { useState } from 'react';
import type { BackupAccess } from '#/backup/types';
import { useT } from '#/i18n/t';
import { lazySheet } from '#/ui/frame/lazySheet';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';

const CreateSheet = lazySheet(async () => (await import('./CreateSheet')).CreateSheet);
const RestoreSheet = lazySheet(async () => (await import('./RestoreSheet')).RestoreSheet);

export function BackupCard({ access }: { access: BackupAccess }) {
  const t = useT();
  const [sheet, setSheet] = useState<'create' | 'restore'>();
  const close = () => setSheet(undefined);
  return (
    <>
      <RowGroup title={t('shared.backup.title')} help={t('shared.backup.footer')}>
        <ListRow
          chevron
          icon="upload"
          title={t('shared.backup.create')}
          subtitle={t('shared.backup.createDesc')}
          onPress={() => setSheet('create')}
        />
        <ListRow
          chevron
          icon="download"
          title={t('shared.backup.restore')}
          subtitle={t('shared.backup.restoreDesc')}
          onPress={() => setSheet('restore')}
        />
        {access.getHistory && (
          <ListRow
            chevron
            icon="devices"
            title={t('shared.historySend.get')}
            subtitle={t('shared.historySend.getDesc')}
            onPress={access.getHistory}
          />
        )}
      </RowGroup>
      {sheet === 'create' && <CreateSheet access={access} onClose={close} />}
      {sheet === 'restore' && <RestoreSheet access={access} onClose={close} />}
    </>
  );
}
