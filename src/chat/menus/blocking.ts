/** Blocking the person of a direct chat: asked about first. Unblocking asks nothing. */
import { isAbortError } from '#/base/errors';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';

type BlockInputs = Pick<ChatScreenProps, 'chat' | 'settings'>;

/**
 * An abort ends silently and any other error becomes an alert, so this resolves either way and a
 * caller can't tell whether the change was saved. Without `settings` or `onBlock` it does nothing.
 */
export async function setBlocked({ settings }: BlockInputs, blocked: boolean): Promise<void> {
  try {
    await settings?.onBlock?.(blocked);
  } catch (error) {
    if (isAbortError(error)) return;
    Alert.alert(t('mob.rowMenu.failedTitle'), saveFailedText(error, t('shared.block.failed')));
  }
}

/**
 * The question is skipped when `blocked` is already true: `setBlocked` then gets false at once.
 * Otherwise it gets true, but only after a yes.
 */
export async function toggleBlock(inputs: BlockInputs): Promise<void> {
  const { blocked, name } = inputs.chat;
  const isMeant =
    blocked ||
    (await confirmAsk(
      t('shared.block.confirmTitle', { name }),
      t('shared.block.confirmBody', { name }),
      t('shared.block.action'),
      { destructive: true },
    ));
  if (isMeant) await setBlocked(inputs, !blocked);
}
