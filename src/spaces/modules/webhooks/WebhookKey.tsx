/** The connection of a webhook, for modules and cash books alike: its state and its key. */
import { useT } from '#/i18n/t';
import { OneTimeKey } from '#/spaces/modules/controls/copyable';
import { formatServerTime } from '#/spaces/modules/moduleFormats';
import { Detail } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { Row } from '#/ui/layout/stacks';
import { KeyButtons, type KeyButtonsProps, WEBHOOK_KEY_TEXTS } from './KeyButtons';

/**
 * The time of the last delivery doesn't depend on `connected`: after a key is revoked, an earlier
 * delivery can still be shown. A missing or empty time leaves the row out.
 */
export function WebhookStatus(props: { connected: boolean; lastReceivedAt?: string }) {
  const { connected, lastReceivedAt } = props;
  const t = useT();
  const key = connected ? 'shared.modules.webhookConnected' : 'shared.modules.webhookDisconnected';
  return (
    <>
      <Row>
        <Badge label={t(key)} tone={connected ? 'success' : 'neutral'} />
      </Row>
      {!!lastReceivedAt && (
        <Detail label={t('shared.modules.webhookLast')} value={formatServerTime(lastReceivedAt)} />
      )}
    </>
  );
}

/**
 * The texts are left out because `WebhookKey` sets them itself. The rest goes to the buttons
 * unchanged.
 */
export interface WebhookKeyProps extends Omit<KeyButtonsProps, 'texts'> {
  /** A key that was just made. */
  shownKey: string | undefined;
  /**
   * Has to clear `shownKey` in the parent, since the key stays on screen for as long as that is
   * set.
   */
  onHide(): void;
}

/**
 * The new key appears below the buttons, which stay usable meanwhile. Without a `shownKey`, only
 * the buttons are rendered.
 */
export function WebhookKey({ shownKey, onHide, ...buttons }: WebhookKeyProps) {
  const t = useT();
  return (
    <>
      <KeyButtons texts={WEBHOOK_KEY_TEXTS} {...buttons} />
      {!!shownKey && (
        <OneTimeKey
          label={t('shared.modules.webhookKey')}
          value={shownKey}
          note={t('shared.modules.webhookKeyOnce')}
          onHide={onHide}
        />
      )}
    </>
  );
}
