/** The addresses to which outside systems send their deliveries. */
import { withoutEndSlash } from '#/base/withoutEndSlash';

const addressIn =
  (collection: string) =>
  (base: string, id: string, isBatch = false) =>
    `${withoutEndSlash(base)}/v1/${collection}/${encodeURIComponent(id)}${isBatch ? '/batch' : ''}`;

export const moduleWebhookUrl = addressIn('space-module-webhooks');
export const ledgerWebhookUrl = addressIn('space-ledger-webhooks');
