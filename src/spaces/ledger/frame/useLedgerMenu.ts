/** The cash book's entries in the space menu. Members who may only read get them too. */
import { useT } from '#/i18n/t';
import type { LedgerState } from '#/spaces/core/types';
import { shareCsv } from '#/spaces/kit/shareCsv';
import { useSpaceMenu } from '#/spaces/kit/spaceContexts';
import { csvName, ledgerCsv } from '#/spaces/ledger/ledgerCsv';
import { type LedgerPeriod, periodOf } from '#/spaces/ledger/period/period';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useProtectScreen } from './useProtectScreen';

export function useLedgerMenu(ledgerId: string, state: LedgerState, period: LedgerPeriod): void {
  const t = useT();
  const exporting = useAction();
  const [isProtected, setProtected] = useProtectScreen(ledgerId);

  async function exportPeriod() {
    const range = periodOf(period);
    try {
      await shareCsv(ledgerCsv(state, range), csvName(range), true);
    } catch {
      toast(t('mob.ledger.exportFailed'));
    }
  }

  function toggleProtection() {
    setProtected(!isProtected);
    toast(t(isProtected ? 'mob.ledger.protectOffDone' : 'mob.ledger.protectOnDone'));
  }

  useSpaceMenu([
    {
      id: 'export',
      icon: 'download',
      label: t('mob.ledger.export'),
      onPress: () => exporting.run(exportPeriod),
    },
    {
      id: 'protect',
      icon: isProtected ? 'shieldCheck' : 'shield',
      label: t(isProtected ? 'mob.ledger.protectOff' : 'mob.ledger.protect'),
      onPress: toggleProtection,
    },
  ]);
}
