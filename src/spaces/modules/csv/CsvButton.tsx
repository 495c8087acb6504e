/** Starts a CSV export and shows that it is running. */
import { useT } from '#/i18n/t';
import { Button } from '#/ui/controls/Button';
import type { ModuleCsvExport } from './useModuleCsv';

/**
 * Holds no state: `csv` carries both the progress and the action. During an export the preparing
 * text replaces the label, while `disabled` is the caller's separate reason to block it.
 */
export function CsvButton(props: { csv: ModuleCsvExport; label: string; disabled: boolean }) {
  const { csv, label, disabled } = props;
  const t = useT();
  return (
    <Button
      size="sm"
      variant="secondary"
      icon="download"
      label={csv.busy ? t('shared.modules.csvPreparing') : label}
      busy={csv.busy}
      disabled={disabled}
      onPress={csv.save}
    />
  );
}
