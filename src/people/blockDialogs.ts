/** The question before blocking somebody, and the message when a block could not be changed. */
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';

export const confirmBlock = (name: string) =>
  confirmAsk(
    t('shared.block.confirmTitle', { name }),
    t('shared.block.confirmBody', { name }),
    t('shared.block.action'),
    { destructive: true },
  );

export function alertBlockFailed(error: unknown): void {
  if (isAbortError(error)) return;
  Alert.alert(t('mob.rowMenu.failedTitle'), saveFailedText(error, t('shared.block.failed')));
}
