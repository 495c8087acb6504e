/** The update's buttons and status on the about page. Absent where updates are off. */
import { useT } from '#/i18n/t';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { updates, useUpdate } from './appUpdates';
import { availableText, statusText } from './updateTexts';

export function UpdateCard() {
  const t = useT();
  const state = useUpdate();
  // The hooks above this return run on every render, as React needs. Where there is no store,
  // `useUpdate` still has a state of its own to read.
  if (!updates) return null;
  // The status takes the danger tone only for a failed result with no check running, so a repeated
  // check doesn't show the last failure as its own.
  const { checking, result } = state;
  const { openUpdateSheet, checkForUpdate } = updates;
  return (
    <Card>
      {!!availableText(state) && (
        <Button label={t('mob.update.get')} disabled={checking} onPress={openUpdateSheet} />
      )}
      <Button
        variant="secondary"
        label={t('mob.update.check')}
        disabled={checking}
        onPress={() => checkForUpdate(true)}
      />
      <Muted aria-live="polite" tone={result === 'failed' && !checking ? 'danger' : 'fg-2'}>
        {statusText(state)}
      </Muted>
    </Card>
  );
}
