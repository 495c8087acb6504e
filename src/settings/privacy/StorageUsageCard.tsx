/** How many messages, photos and files this device keeps for the account. */
import { formatBytes, formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { StoreUsage } from '#/store/types';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useLoad } from '#/ui/state/useLoad';

/**
 * Stands in for a figure that hasn't loaded yet, so the rows are there from the start.
 */
const UNKNOWN = '—';

export function StorageUsageCard({ usage }: { usage(): Promise<StoreUsage> }) {
  const t = useT();
  // Reads again when `usage` changes, so the caller should pass the same function on each render.
  // To refresh with the same function, the card has to be remounted.
  const { value, failed, reload } = useLoad(() => usage(), [usage]);
  // Each figure is undefined until `value` arrives. A count of 0 is formatted like any other
  // number, as `value` is an object and only its absence is tested.
  const figures: [TextKey, string | undefined][] = [
    ['web.onb.set.store.messages', value && formatNumber(value.messages)],
    [
      'web.onb.set.store.attachments',
      value && `${formatNumber(value.attachments)} · ${formatBytes(value.attachmentBytes)}`,
    ],
  ];
  return (
    <RowGroup
      title={t('web.onb.set.store.breakdown')}
      help={t('web.onb.set.store.breakdownFooter')}
    >
      {failed ? (
        <LoadFailed onRetry={reload} />
      ) : (
        figures.map(([key, figure]) => (
          <ListRow key={key} title={t(key)} value={figure ?? UNKNOWN} />
        ))
      )}
    </RowGroup>
  );
}
