/** The cash book's entries in the space menu. Members who may only read get them too. */
import { useT } from '#/i18n/t';
import { shareCsv } from '#/spaces/kit/shareCsv';
import { useSpaceMenu } from '#/spaces/kit/spaceContexts';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { csvName, ledgerCsv } from '#/spaces/ledger/ledgerCsv';
import { type LedgerPeriod, periodOf } from '#/spaces/ledger/period/period';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useProtectScreen } from './useProtectScreen';

/**
 * Registers two entries in the space menu: one exports the given period as CSV, the other switches
 * screen protection for this chat. Both report through toasts, though a successful export shows
 * none here. The protection state comes from useProtectScreen and also picks the entry's icon and
 * label.
 */
export function useLedgerMenu(
  { chat, space }: SpaceBodyProps<'ledger'>,
  period: LedgerPeriod,
): void {
  const t = useT();
  const exporting = useAction();
  const [isProtected, setProtected] = useProtectScreen(chat.id);

  async function exportPeriod() {
    // Until the book has loaded, the file would look complete but lack entries.
    if (!space.ready) return toast(t('mob.ledger.exportFailed'));
    const range = periodOf(period);
    try {
      // The await keeps a rejected share inside this try. Without it, the failure would skip the
      // toast below.
      await shareCsv(ledgerCsv(space.state, range), csvName(range), true);
    } catch {
      toast(t('mob.ledger.exportFailed'));
    }
  }

  function toggleProtection() {
    // isProtected keeps the value of this render even after the setter ran, so true in the next
    // line means that protection was just turned off.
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
