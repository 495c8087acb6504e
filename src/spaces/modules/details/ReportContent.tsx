/** The shift summaries of a business report, and how its sync stands. */
import { StyleSheet, View } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { BusinessReport, ShiftSummary } from '#/net/types';
import { DASH, formatBusinessAmount, formatServerTime } from '#/spaces/modules/moduleFormats';
import { AppText } from '#/ui/controls/AppText';
import { Detail, Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Row, Stack } from '#/ui/layout/stacks';

/**
 * Shows where a business report's sync stands and gives each shift a card with its gross, refunds
 * and transaction count. It only displays what the report holds: a dash stands in for a sync that
 * has not happened, the outlet is left out until one is set, and a missing shift list reads the
 * same as an empty one.
 */
export function ReportContent({ report }: { report: BusinessReport }) {
  const { status, lastSyncedAt, outletId, shifts } = report;
  const t = useT();
  return (
    <Stack>
      <Detail
        label={t('shared.modules.businessSync')}
        value={t(`shared.modules.businessStatus.${status}`)}
      />
      <Detail
        label={t('shared.modules.businessLastSync')}
        value={lastSyncedAt ? formatServerTime(lastSyncedAt) : DASH}
      />
      {!!outletId && (
        <Detail label={t('shared.modules.businessOutlet')} value={outletId} selectable />
      )}
      <Heading size="small">{t('shared.modules.businessShifts')}</Heading>
      {!shifts?.length && <Muted>{t('shared.modules.businessNoShifts')}</Muted>}
      {shifts?.map((shift) => (
        <ShiftCard key={shift.shiftId} shift={shift} />
      ))}
    </Stack>
  );
}

function ShiftCard({ shift }: { shift: ShiftSummary }) {
  const { shiftId, closedAt, grossMinor, refundsMinor, currency, transactions } = shift;
  const t = useT();
  // Both amounts use the shift's own currency, so shifts in different currencies can stand side by
  // side. The const assertion keeps each pair a fixed label and value for the destructuring below.
  // A label is also its React key, so the three translations must differ.
  const figures = [
    [t('shared.modules.businessGross'), formatBusinessAmount(grossMinor, currency)],
    [t('shared.modules.businessRefunds'), formatBusinessAmount(refundsMinor, currency)],
    [t('shared.modules.businessTransactions'), formatNumber(transactions)],
  ] as const;
  // The minimum width of 45% lets at most two figures share a row, since three would need 135%.
  // The third then wraps and grows to fill its own row.
  return (
    <Card nested>
      <Stack gap="xxs">
        <AppText selectable weight="600">
          {shiftId}
        </AppText>
        <Muted>{`${t('shared.modules.businessClosed')} · ${formatServerTime(closedAt)}`}</Muted>
      </Stack>
      <Row gap="md" wrap>
        {figures.map(([label, value]) => (
          <View key={label} style={styles.figure}>
            <Detail label={label} value={value} />
          </View>
        ))}
      </Row>
    </Card>
  );
}

// A long figure takes a row of its own instead of being broken.
const styles = StyleSheet.create({ figure: { flexGrow: 1, minWidth: '45%', maxWidth: '100%' } });
