/** What became of a webhook's latest deliveries. */
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ModuleWebhookState } from '#/net/types';
import { StatusBadge } from '#/spaces/modules/controls/StatusBadge';
import { formatServerTime } from '#/spaces/modules/moduleFormats';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { Divider, Row, Stack } from '#/ui/layout/stacks';

/**
 * The part of the webhook state that both components read. The whole setup can be spread into
 * either of them.
 */
type History = Pick<ModuleWebhookState, 'history' | 'historyHours' | 'historyLimit'>;

/**
 * Zero hours means that no history is kept, while a missing value means the default. The check
 * must stay a strict comparison with 0, or a missing value would read as disabled.
 */
export function HistoryHelp({ historyHours, historyLimit }: History) {
  const t = useT();
  if (historyHours === 0) return <Muted>{t('shared.modules.webhookHistoryDisabled')}</Muted>;
  // With `historyHours` missing and a limit of 20, the text speaks of 20 deliveries and 24 hours.
  const reach = { count: historyLimit ?? 50, hours: historyHours ?? 24 };
  return <Muted>{t('shared.modules.webhookHistoryHelp', reach)}</Muted>;
}

export interface DeliveryListProps extends History {
  /**
   * Supplied by the caller, so the list itself needs no knowledge of the reasons a webhook can
   * give.
   */
  reasonKey(reason: string): TextKey;
  /** While a refresh runs or has failed, an empty list doesn't mean that nothing arrived. */
  isUncertain?: boolean;
}

export function DeliveryList({ history, historyHours, reasonKey, isUncertain }: DeliveryListProps) {
  const t = useT();
  if (!history?.length) {
    // With the history disabled, the help text already says so, and a line about nothing having
    // arrived would mislead.
    if (historyHours === 0 || isUncertain) return null;
    return <Muted>{t('shared.modules.webhookHistoryEmpty')}</Muted>;
  }
  return history.map(({ id, status, receivedAt, reason }) => (
    <Stack key={id}>
      <Divider />
      <Stack gap="xs">
        <Row wrap>
          <StatusBadge status={status} isDelivery />
          <Muted>{formatServerTime(receivedAt)}</Muted>
        </Row>
        <AppText cap="none">{t(reasonKey(reason))}</AppText>
      </Stack>
    </Stack>
  ));
}
