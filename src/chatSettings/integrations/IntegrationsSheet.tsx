/**
 * A group's incoming webhooks, bots and outgoing webhooks. The server shows an address or a token
 * only once, so the sheet asks before it closes over one.
 */
import { useRef } from 'react';
import type { ChatId, UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { Muted } from '#/ui/controls/texts';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { Sheet } from '#/ui/overlays/Sheet';
import { IncomingHooks, useIncomingHooks } from './IncomingHooks';
import { MyBots, useBots } from './MyBots';
import { OutgoingHooks } from './OutgoingHooks';

export interface IntegrationsSheetProps {
  conversationId: ChatId;
  canManage: boolean;
  onAddBot(botId: UserId): Promise<void>;
  onClose(): void;
}

export function IntegrationsSheet({
  conversationId,
  canManage,
  onAddBot,
  onClose,
}: IntegrationsSheetProps) {
  const t = useT();
  // The secrets live above the sheet, whose content is unmounted by the app lock and by a call.
  const hooks = useIncomingHooks(conversationId);
  const bots = useBots(canManage, onAddBot);
  const hasSecret = !!hooks.address || !!bots.token;
  const isAsking = useRef(false);

  async function requestClose() {
    if (!hasSecret) return onClose();
    if (isAsking.current) return;
    isAsking.current = true;
    const [title, body] = [t('mob.secret.closeTitle'), t('mob.secret.closeBody')];
    const isConfirmed = await confirmAsk(title, body, t('shared.ui.close'), { destructive: true });
    isAsking.current = false;
    if (isConfirmed) onClose();
  }

  return (
    <Sheet
      title={t('shared.hook.title')}
      sticky={hasSecret || hooks.making.busy || bots.action.busy}
      onClose={requestClose}
    >
      <Muted>{t('shared.hook.lead')}</Muted>
      <IncomingHooks hooks={hooks} canManage={canManage} />
      {canManage && (
        <>
          <MyBots bots={bots} />
          <OutgoingHooks conversationId={conversationId} bots={bots.list} />
        </>
      )}
    </Sheet>
  );
}
