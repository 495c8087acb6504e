/** The third tab: who owes whom because of split bills, and where everyone stands. */
import { Fragment, useMemo, useState } from 'react';
import { useT } from '#/i18n/t';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Figure, FigureRow, Spoken, signTone } from '#/spaces/ledger/money/figures';
import { moneyText, signedMoneyText } from '#/spaces/ledger/money/moneyText';
import { Segmented } from '#/ui/choices/Segmented';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Heading, Label, Muted } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Card } from '#/ui/layout/Card';
import { useTheme } from '#/ui/theme/theme';
import { type CurrencyPositions, type DebtLine, debtLines, positions } from './debtLines';
import { SettleSheet } from './SettleSheet';
import { type DebtToSettle, debtText, debtToSettle } from './settleForm';

/**
 * `lines` and `standings` are both derived from the ledger state on render, so a repayment
 * recorded from the sheet shows up here without any local bookkeeping. A currency heading is
 * printed whenever a line's currency differs from the one before it, so lines of one currency have
 * to be adjacent or their heading would repeat.
 */
export function Debts() {
  const t = useT();
  const { state, meId, canWrite } = useLedger();
  // Switches only the list of debts between the simplified one and the plain pairs. The net
  // positions below it don't depend on it.
  const [isSimplified, setSimplified] = useState(true);
  // Holds a copy of the debt taken when its button was pressed, including what had been repaid by
  // then. It must not be refreshed while the sheet is open, because `buildSettleOps` compares it
  // with the newer state. Undefined means that no sheet is open.
  const [settling, setSettling] = useState<DebtToSettle>();
  const lines = useMemo(() => debtLines(state, meId, isSimplified), [state, meId, isSimplified]);
  const standings = useMemo(() => positions(state), [state]);
  return (
    <>
      <Muted>{t('mob.ledger.recordOnly')}</Muted>
      <Segmented
        label={t('mob.ledger.tabDebts')}
        options={[
          { value: true, label: t('mob.ledger.debtSimple') },
          { value: false, label: t('mob.ledger.debtPairs') },
        ]}
        value={isSimplified}
        onChange={setSimplified}
      />
      {lines.length === 0 && (
        <EmptyState
          icon="handshake"
          title={t('mob.ledger.noDebts')}
          hint={t('mob.ledger.noDebtsHint')}
        />
      )}
      {lines.map((line, index) => (
        <Fragment key={`${line.currency} ${line.from} ${line.to}`}>
          {line.currency !== lines[index - 1]?.currency && (
            <Heading size="small">{line.currency}</Heading>
          )}
          <DebtCard line={line} onSettle={() => setSettling(debtToSettle(line, state))} />
        </Fragment>
      ))}
      {!canWrite && lines.length > 0 && <Muted>{t('mob.space.readOnlyShort')}</Muted>}
      {standings.length > 0 && <Heading>{t('mob.ledger.netPositions')}</Heading>}
      {standings.map((standing) => (
        <PositionsCard key={standing.currency} {...standing} />
      ))}
      {settling && <SettleSheet debt={settling} onClose={() => setSettling(undefined)} />}
    </>
  );
}

function DebtCard({ line, onSettle }: { line: DebtLine; onSettle(): void }) {
  const t = useT();
  const { c } = useTheme();
  const ledger = useLedger();
  // The same sentence is shown, spoken and given as the button's hint, so that the buttons of
  // several cards can be told apart.
  const text = debtText(line, ledger);
  const isMine = line.mineToPay || line.mineToGet;
  // This is also computed for a debt between two other people, where it would wrongly say that the
  // user is owed. Use it only behind `isMine`.
  const myPart = t(line.mineToPay ? 'mob.ledger.youOwe' : 'mob.ledger.owedToYou');
  return (
    <Card style={isMine && { borderWidth: 2, borderColor: c.accent }}>
      <Spoken label={isMine ? `${text}. ${myPart}` : text}>
        <AppText size="input" weight={isMine ? '600' : '400'}>
          {text}
        </AppText>
        {isMine && <Label tone="accent">{myPart}</Label>}
      </Spoken>
      {ledger.canWrite && (
        <Button
          variant="secondary"
          size="sm"
          icon="check"
          label={t('mob.ledger.settle')}
          hint={text}
          onPress={onSettle}
        />
      )}
    </Card>
  );
}

function PositionsCard({ currency, rows }: CurrencyPositions) {
  const t = useT();
  const { meId, lang, nameOf } = useLedger();
  return (
    <Card>
      <Label>{currency}</Label>
      {rows.map(({ userId, net }) => {
        // `positions` has dropped the rows with a net of zero, so whatever isn't positive here is
        // a real debt.
        const verb = t(net > 0 ? 'mob.ledger.isOwed' : 'mob.ledger.owes2');
        // The verb carries the sign in the spoken text, so the amount is given without one. A net
        // of -50 is spoken as owing 50, while the visible figure keeps its sign.
        const label = `${nameOf(userId)}: ${verb} ${moneyText(Math.abs(net), currency, lang)}`;
        return (
          <Spoken key={userId} label={label}>
            <FigureRow
              figure={<Figure tone={signTone(net)}>{signedMoneyText(net, currency, lang)}</Figure>}
            >
              <AppText size="input" weight={userId === meId ? '700' : '400'}>
                {nameOf(userId)}
              </AppText>
            </FigureRow>
          </Spoken>
        );
      })}
    </Card>
  );
}
