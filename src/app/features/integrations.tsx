/** The webhooks and bots of a group that isn't encrypted. */
import type { Account } from '#/app/account/account';
import { accountState, useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import type { ChatId } from '#/base/ids';
import { createStore, useStore, useStorePart } from '#/base/store';
import { lazySheet } from '#/ui/frame/lazySheet';

/**
 * Shows the integrations of one chat in a sheet over the app. openIntegrations stores the chat's
 * id for the account, and the overlay renders the sheet while an id is set and clears it on close.
 */
const IntegrationsSheet = lazySheet(
  async () => (await import('#/chatSettings/integrations/IntegrationsSheet')).IntegrationsSheet,
);

const shownChatId = accountState(() => createStore<string | undefined>(undefined));

function Integrations() {
  const { chats, engine } = useAccount();
  const store = shownChatId.use();
  const chatId = useStore(store);
  // Follows the rows, so the right changes while the sheet is open if the admins do. No chosen
  // chat, no matching row or a row without admins gives false.
  const canManage = useStorePart(
    chats,
    (rows) => !!chatId && !!rows.find(({ id }) => id === chatId)?.admins?.includes('me'),
  );
  if (!chatId) return null;
  return (
    <IntegrationsSheet
      key={chatId}
      conversationId={chatId}
      canManage={canManage}
      onAddBot={(botId) => engine.snapshot().addBot(chatId, botId)}
      onClose={() => store.set(undefined)}
    />
  );
}

/**
 * Takes the account as an argument instead of using a hook, so event handlers can call it.
 */
export const openIntegrations = (account: Account, chatId: ChatId): void =>
  shownChatId.of(account).set(chatId);

export const integrations: Feature = { Overlay: Integrations };
