/** What a book without any records shows, and the sheet that sets it up. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { COMMON_CURRENCIES } from '#/spaces/ledger/money/moneyText';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Sheet } from '#/ui/overlays/Sheet';
import { seedOps } from './seedOps';

/**
 * Both variants share the icon and title. Only a member who can write gets the action, and with it
 * the way into the seeding sheet.
 */
export function EmptyBook() {
  const t = useT();
  const { canWrite } = useLedger();
  const [isSeeding, setSeeding] = useState(false);
  const title = t('mob.ledger.emptyTitle');
  // This return stands below the hooks, so they run in the same order on each render even if
  // canWrite changes while the screen is open.
  if (!canWrite) return <EmptyState icon="book" title={title} hint={t('mob.ledger.emptyViewer')} />;
  return (
    <EmptyState
      icon="book"
      title={title}
      hint={t('mob.ledger.emptyHint')}
      action={{ label: t('mob.ledger.seed'), onPress: () => setSeeding(true) }}
    >
      <Muted style={{ textAlign: 'center' }}>{t('mob.ledger.seedHint')}</Muted>
      {isSeeding && <SeedSheet onClose={() => setSeeding(false)} />}
    </EmptyState>
  );
}

/**
 * Mounted only while isSeeding is true, so a currency picked and then abandoned is forgotten, and
 * the next opening starts at IDR again.
 */
function SeedSheet({ onClose }: { onClose(): void }) {
  const t = useT();
  const { submit } = useLedger();
  const [currency, setCurrency] = useState('IDR');
  const create = () => {
    // The sheet closes without waiting for submit, whose result is not used here.
    onClose();
    // Accounts and categories go out in one call as one list. The currency affects the accounts
    // only.
    submit(seedOps(currency));
  };
  return (
    <Sheet
      title={t('mob.ledger.seed')}
      onClose={onClose}
      footer={<Button label={t('mob.ledger.seedCreate')} onPress={create} />}
    >
      <Muted>{t('mob.ledger.seedWhat')}</Muted>
      <ChipChoice
        label={t('mob.ledger.currency')}
        options={COMMON_CURRENCIES.map((code) => ({ value: code, label: code }))}
        value={currency}
        onChange={setCurrency}
      />
    </Sheet>
  );
}
