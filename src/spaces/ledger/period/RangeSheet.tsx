/** Picks a custom range. Moving one end past the other takes the other along. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import type { YmdRange } from '#/spaces/core/values/dates';
import { DateField } from '#/spaces/kit/DateField';
import { FormSheet } from '#/spaces/ledger/form/FormSheet';
import { useOpenPicker } from '#/ui/state/useOpenPicker';

interface RangeSheetProps {
  range: YmdRange;
  onApply(range: YmdRange): void;
  onClose(): void;
}

/**
 * Used when one end passes the other: both then fall on the day just picked.
 */
const onlyDay = (day: string): YmdRange => ({ from: day, to: day });

export function RangeSheet({ range, onApply, onClose }: RangeSheetProps) {
  const t = useT();
  // A draft that starts from the given range. The parent learns of changes only through apply, so
  // closing the sheet discards them.
  const [{ from, to }, setRange] = useState(range);
  const picker = useOpenPicker();
  const apply = () => {
    onApply({ from, to });
    onClose();
  };
  // The ends are compared as text, which follows the calendar for dates written year first. With 3
  // to 10 May, a start of 12 May gives 12 to 12 May, and an end of 1 May gives 1 to 1 May.
  return (
    <FormSheet
      title={t('mob.ledger.range')}
      saveLabel={t('mob.ledger.apply')}
      onSave={apply}
      onClose={onClose}
    >
      <DateField
        label={t('mob.ledger.rangeFrom')}
        value={from}
        onChange={(day) => setRange(day > to ? onlyDay(day) : { from: day, to })}
        {...picker('from')}
      />
      <DateField
        label={t('mob.ledger.rangeTo')}
        value={to}
        onChange={(day) => setRange(day < from ? onlyDay(day) : { from, to: day })}
        {...picker('to')}
      />
    </FormSheet>
  );
}
