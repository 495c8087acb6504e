/** The outcome of a restore, from a backup file or from another device. */
import { View } from 'react-native';
import type { RestoreResult } from '#/backup/file/restoreBackup';
import { timeOf } from '#/backup/outsideData';
import { formatDateTime } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { space } from '#/ui/theme/tokens';

/**
 * `transfer` marks a restore from another device. It leaves out the date of the backup and changes
 * the wording of both warnings.
 */
export function Summary({ result, transfer }: { result: RestoreResult; transfer?: boolean }) {
  const t = useT();
  const { restored, attachments, existing, notMember, dropped, waiting, complete } = result;
  // NaN when the result carries no valid time. The date is then left out, because an invalid one
  // couldn't be formatted.
  const madeAt = timeOf(result.createdAt);
  // Skipped messages don't count against this: with `complete` set and nothing waiting, the notice
  // shows success even if some already existed or were dropped. With 3 waiting it turns neutral
  // and a warning names the 3. Both warnings can appear together.
  const isWhole = complete && waiting === 0;
  return (
    <View aria-live="polite" style={{ gap: space.sm }}>
      <Notice tone={isWhole ? 'success' : 'neutral'} icon={isWhole ? 'checkCircle' : 'info'}>
        {t('shared.backup.restored', { messages: restored, attachments })}
      </Notice>
      {!transfer && !Number.isNaN(madeAt) && (
        <Muted>
          {t('shared.backup.from', { date: formatDateTime(new Date(madeAt), { year: true }) })}
        </Muted>
      )}
      {existing > 0 && <Muted>{t('shared.backup.existing', { n: existing })}</Muted>}
      {notMember > 0 && <Muted>{t('shared.backup.notMember', { n: notMember })}</Muted>}
      {dropped > 0 && <Muted>{t('shared.backup.dropped', { n: dropped })}</Muted>}
      {waiting > 0 && (
        <Notice tone="warn" icon="alert" role="alert">
          {t(transfer ? 'shared.historySend.notSynced' : 'shared.backup.notSynced', { n: waiting })}
        </Notice>
      )}
      {!complete && (
        <Notice tone="warn" icon="alert" role="alert">
          {t(transfer ? 'shared.historySend.incomplete' : 'shared.backup.incomplete')}
        </Notice>
      )}
    </View>
  );
}
