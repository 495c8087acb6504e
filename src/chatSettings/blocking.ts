/** Blocks or unblocks the person of a direct chat. Only blocking asks for confirmation. */

import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import type { ChatRow } from '#/model/records';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import type { ChatSettingsHandlers } from './types';

interface BlockInputs {
  chat: ChatRow;
  settings?: Pick<ChatSettingsHandlers, 'onBlock'>;
}

export async function setBlocked({ settings }: BlockInputs, blocked: boolean): Promise<void> {
  try {
    await settings?.onBlock?.(blocked);
  } catch (error) {
    if (isAbortError(error)) return;
    Alert.alert(t('mob.rowMenu.failedTitle'), saveFailedText(error, t('shared.block.failed')));
  }
}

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
