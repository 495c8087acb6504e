/** The alerts for failed actions on a chat. */
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { Alert } from '#/ui/overlays/dialogs';

/** Says nothing when the account changed meanwhile: the action was not the new user's. */
export function alertFailed(
  error: unknown,
  body = saveFailedText(error, t('mob.rowMenu.failedBody')),
): void {
  if (!isAbortError(error)) Alert.alert(t('mob.rowMenu.failedTitle'), body);
}
