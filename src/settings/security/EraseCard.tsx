/** How thoroughly this device erases what is deleted. */
import { useT } from '#/i18n/t';
import { loadEraseOptions, setEraseOptions, useEraseOptions } from '#/store/eraseOptions';
import type { EraseOptions } from '#/store/types';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';

/** `onSeal` encrypts the history that was stored before per-chat keys were turned on. */
export function EraseCard({ onSeal }: { onSeal?(): Promise<void> }) {
  const t = useT();
  const options = useEraseOptions();
  const saving = useAction();
  const sealing = useAction();
  const title = t('mob.erase.title');

  async function store(change: Partial<EraseOptions>) {
    try {
      // Until they are read the options show as off, which must not replace the stored ones.
      await setEraseOptions({ ...(await loadEraseOptions()), ...change });
    } catch {
      return Alert.alert(title, t('mob.erase.failed'));
    }
    if (!change.keys || !onSeal) return;
    sealing.reset();
    void sealing.run(() => onSeal().catch(() => Alert.alert(title, t('mob.erase.sealFailed'))));
  }

  return (
    <RowGroup title={title} note={t(sealing.busy ? 'mob.erase.sealing' : 'mob.erase.note')}>
      <SettingSwitchRow
        label={t('mob.erase.keys')}
        help={t('mob.erase.keysHelp')}
        value={options.keys}
        disabled={saving.busy}
        onChange={(keys) => saving.run(() => store({ keys }))}
      />
      <SettingSwitchRow
        label={t('mob.erase.overwrite')}
        help={t('mob.erase.overwriteHelp')}
        value={options.overwrite}
        disabled={saving.busy}
        onChange={(overwrite) => saving.run(() => store({ overwrite }))}
      />
    </RowGroup>
  );
}
