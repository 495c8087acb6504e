/** Where conversations are kept and for how long, how much this device holds, and backups. */
import { useReducer } from 'react';
import { t } from '#/i18n/t';
import {
  deviceWarningGeneral,
  retentionNote,
  serverWarningGeneral,
  shortensRetention,
  storageGeneralHelp,
} from '#/model/chats/chatSettingTexts';
import { retentionOptions } from '#/model/chats/retention';
import type { PageProps } from '#/settings/types';
import { OptionList } from '#/ui/choices/OptionList';
import { RowGroup } from '#/ui/layout/RowGroup';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { PolicySections, type SectionProps } from './PolicySections';
import { StorageUsageCard } from './StorageUsageCard';

export function ChatsPage({ policy, usage, backup }: PageProps) {
  // The epoch is the key of the usage card. When the backup part calls `onRestored`, it goes from
  // 0 to 1, React mounts a new card, and that card reads its figures again. The reducer ignores
  // its argument, and its dispatch function stays the same between renders.
  const [usageEpoch, onRestored] = useReducer((epoch: number) => epoch + 1, 0);
  return (
    <>
      <PolicySections policy={policy} count={2}>
        {(section) => (
          <>
            <Storage {...section} />
            <AutoDelete {...section} />
          </>
        )}
      </PolicySections>
      {usage && <StorageUsageCard key={usageEpoch} usage={usage} />}
      {backup?.(onRestored)}
    </>
  );
}

/**
 * Both directions ask first, each with its own warning.
 */
function Storage({ shown, save }: SectionProps) {
  async function choose(storage: 'device' | 'server') {
    // Choosing the current place again neither asks nor saves. If the policy names no place yet,
    // either choice goes on to its question.
    if (storage === shown.storage) return;
    const isConfirmed = await (storage === 'device'
      ? confirmAsk(t('mob.settings.storeOnDeviceTitle'), deviceWarningGeneral())
      : confirmAsk(t('mob.settings.storeOnServerTitle'), serverWarningGeneral()));
    // Passes only the changed field. The policy may have changed while the question was open, and
    // a whole copy from this render would undo that.
    if (isConfirmed) save({ storage });
  }
  const title = t('mob.settings.storage');
  return (
    <RowGroup title={title} help={storageGeneralHelp()}>
      <OptionList
        label={title}
        options={[
          { value: 'device', label: t('mob.settings.storeDeviceDefault') },
          { value: 'server', label: t('mob.settings.storeServer') },
        ]}
        value={shown.storage}
        onChange={choose}
      />
    </RowGroup>
  );
}

function AutoDelete({ shown, save }: SectionProps) {
  const ask = () =>
    confirmAsk(t('shared.copy.retentionConfirmTitle'), t('shared.copy.retentionConfirm'));
  async function choose(retention: number) {
    // A missing retention is compared as 0. Only a choice that shortens the time asks for
    // confirmation; for the others `||` stops early and the save follows at once. A declined
    // question saves nothing, so the list keeps showing the old value.
    if (!shortensRetention(shown.retention ?? 0, retention) || (await ask())) save({ retention });
  }
  const title = t('mob.settings.autoDelete');
  return (
    <RowGroup title={title} help={t('mob.settings.autoDeleteHelp')} note={retentionNote()}>
      <OptionList
        label={title}
        options={retentionOptions()}
        value={shown.retention}
        onChange={choose}
      />
    </RowGroup>
  );
}
