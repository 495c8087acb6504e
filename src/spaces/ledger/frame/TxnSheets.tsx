/** The sheets of one transaction, of which one is open at a time: detail, form and void. */
import { TxnDetail } from '#/spaces/ledger/detail/TxnDetail';
import { VoidSheet } from '#/spaces/ledger/detail/VoidSheet';
import { TxnFormSheet } from '#/spaces/ledger/form/TxnFormSheet';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { afterSheet } from '#/ui/overlays/MessageSheet';

/**
 * Shows the sheet that the parent's value selects, and asks for another by handing a new value to
 * onSheet, where undefined closes it. The value carries only an id, so each render takes the
 * transaction afresh from the ledger state, and an unknown id renders nothing.
 */
export type TxnSheet = { kind: 'new' } | { kind: 'detail' | 'edit' | 'void'; id: string };

interface TxnSheetsProps {
  sheet: TxnSheet;
  onSheet(sheet: TxnSheet | undefined): void;
}

export function TxnSheets({ sheet, onSheet }: TxnSheetsProps) {
  const { state } = useLedger();
  const close = () => onSheet(undefined);
  if (sheet.kind === 'new') return <TxnFormSheet onClose={close} />;
  const txn = state.txns.get(sheet.id);
  if (!txn) return null;
  // Closes the current sheet first and requests the next through afterSheet. Closing the void
  // sheet therefore leads back to the detail.
  const goTo = (kind: typeof sheet.kind) => () => {
    close();
    afterSheet(() => onSheet({ kind, id: txn.id }));
  };
  if (sheet.kind === 'edit') return <TxnFormSheet editing={txn} onClose={close} />;
  if (sheet.kind === 'void') return <VoidSheet txn={txn} onClose={goTo('detail')} />;
  return <TxnDetail txn={txn} onEdit={goTo('edit')} onVoid={goTo('void')} onClose={close} />;
}
