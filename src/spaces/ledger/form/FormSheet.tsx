/** The sheet around each of the cash book's forms. Cancel closes it without asking. */
import type { ReactNode } from 'react';
import { useT } from '#/i18n/t';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Sheet } from '#/ui/overlays/Sheet';

interface FormSheetProps {
  title: string;
  dirty?: boolean;
  /** Shown above the buttons, so that it stays visible while the form scrolls. */
  error?: string;
  saveLabel?: string;
  danger?: boolean;
  onSave(): void;
  onClose(): void;
  children: ReactNode;
}

export function FormSheet({ error, saveLabel, danger, onSave, ...sheet }: FormSheetProps) {
  const t = useT();
  const footer = (
    <>
      <ErrorText>{error}</ErrorText>
      <ButtonRow>
        <Button variant="secondary" label={t('mob.common.cancel')} onPress={sheet.onClose} />
        <Button
          variant={danger ? 'danger' : 'primary'}
          label={saveLabel ?? t('mob.ledger.save')}
          onPress={onSave}
        />
      </ButtonRow>
    </>
  );
  return <Sheet {...sheet} footer={footer} />;
}
