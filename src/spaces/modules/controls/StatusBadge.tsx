/** The state of a module, or the status of an entry or of a webhook delivery. */
import { keyIn, useT } from '#/i18n/t';
import { Badge, type BadgeProps } from '#/ui/feedback/Badge';

const TONES = new Map<string, BadgeProps['tone']>([
  ['active', 'success'],
  ['approved', 'success'],
  ['accepted', 'success'],
  ['paused', 'warn'],
  ['pending', 'warn'],
  ['rejected', 'danger'],
]);

export function StatusBadge({ status, isDelivery }: { status: string; isDelivery?: boolean }) {
  const t = useT();
  const label = t(keyIn(isDelivery ? 'shared.modules.webhookStatus' : 'shared.modules', status));
  return <Badge label={label} tone={TONES.get(status) ?? 'neutral'} />;
}
