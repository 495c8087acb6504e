/** The key and the addresses that a sender needs to reach a cash book. */
import { useState } from 'react';
import type { ChatId } from '#/base/ids';
import { API_URL } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { CopyButton } from '#/spaces/modules/controls/copyable';
import { ledgerWebhookUrl } from '#/spaces/modules/webhooks/addresses';
import { WebhookKey, WebhookStatus } from '#/spaces/modules/webhooks/WebhookKey';
import { Detail, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import type { TabProps } from './useLedgerWebhookSetup';

/**
 * `as const` keeps the text keys as literals, which a typed `t` can check. `name` also serves as
 * the React key, so it must differ between entries.
 */
const ADDRESSES = [
  { isBatch: false, name: 'shared.modules.webhookSingle', copy: 'shared.ledgerWebhook.copySingle' },
  { isBatch: true, name: 'shared.modules.webhookBatch', copy: 'shared.ledgerWebhook.copyBatch' },
] as const;

/**
 * The addresses depend only on the space and are shown even before a key exists. The key card
 * depends on the saved settings as well.
 */
export function ConnectionTab({ model, setup, spaceId }: TabProps & { spaceId: ChatId }) {
  const t = useT();
  // One result for both addresses: copying the second one moves the message there from the first.
  const [lastCopy, setLastCopy] = useState<{ url: string; isCopied: boolean }>();
  // A key may be created or replaced only when settings are saved and the draft has no unsaved
  // edits. If a saved setup is edited, `status` becomes `dirty`, the help text asks for the
  // settings first and creating is disabled. Revoking remains possible while connected.
  const isConfigured = !!setup.config && model.status !== 'dirty';
  return (
    <>
      <Card>
        <WebhookStatus {...setup} />
        <Muted>
          {t(isConfigured ? 'shared.ledgerWebhook.keyHelp' : 'shared.ledgerWebhook.connectFirst')}
        </Muted>
        <WebhookKey
          connected={setup.connected}
          busy={model.busy}
          canCreate={isConfigured}
          shownKey={model.key}
          onCreate={model.enable}
          onRevoke={model.revoke}
          onHide={model.hideKey}
        />
      </Card>
      <Muted>{t('shared.ledgerWebhook.endpointHelp')}</Muted>
      {ADDRESSES.map(({ isBatch, name, copy }) => {
        // Both addresses share `/v1/space-ledger-webhooks/` and the encoded space id. The second
        // one adds `/batch`.
        const url = ledgerWebhookUrl(API_URL, spaceId, isBatch);
        // Stores the address with the result, so that the message can be matched to its card
        // below. A failed copy is recorded too and gets its own text.
        const onResult = (isCopied: boolean) => setLastCopy({ url, isCopied });
        return (
          <Card key={name}>
            <Detail label={t(name)} value={url} mono selectable />
            <CopyButton text={url} label={t(copy)} onResult={onResult} />
            {lastCopy?.url === url && (
              <Muted role="status" aria-live="polite">
                {t(
                  lastCopy.isCopied
                    ? 'shared.ledgerWebhook.copied'
                    : 'shared.ledgerWebhook.copyError',
                )}
              </Muted>
            )}
          </Card>
        );
      })}
    </>
  );
}
