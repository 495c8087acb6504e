/** The sheets for a space's modules and for a cash book's webhook. Both load on first use. */
import type { ChatRow } from '#/model/records';
import { lazySheet } from '#/ui/frame/lazySheet';

export const SpaceModulesSheet = lazySheet(
  async () => (await import('#/spaces/modules/SpaceModulesSheet')).SpaceModulesSheet,
);
export const LedgerWebhookSheet = lazySheet(
  async () =>
    (await import('#/spaces/modules/webhooks/ledger/LedgerWebhookSheet')).LedgerWebhookSheet,
);

export const modulesKey = ({ role }: ChatRow) =>
  role === 'owner' ? 'shared.modules.manage' : 'shared.modules.title';

export const hasWebhook = ({ role, spaceType }: ChatRow) =>
  role === 'owner' && spaceType === 'ledger';
