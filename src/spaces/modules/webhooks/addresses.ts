/** The addresses to which outside systems send their deliveries. */

const addressIn =
  (collection: string) =>
  (base: string, id: string, isBatch = false) =>
    `${base.replace(/\/+$/, '')}/v1/${collection}/${encodeURIComponent(id)}${isBatch ? '/batch' : ''}`;

export const moduleWebhookUrl = addressIn('space-module-webhooks');
export const ledgerWebhookUrl = addressIn('space-ledger-webhooks');
