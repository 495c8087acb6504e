/** What the user reads when an action on a chat did not work. */
import { isAbortError } from '../base/errors';
import { t } from '../i18n/t';
import { saveFailedText } from '../inbox/saveFailedText';
import { Alert } from '../ui/dialogs';

export const sayNotDone = (body: string) => Alert.alert(t('mob.rowMenu.failedTitle'), body);

/** Says nothing when the account changed meanwhile: the action was not the new user's. */
export function sayFailed(error: unknown): void {
  if (!isAbortError(error)) sayNotDone(saveFailedText(error, t('mob.rowMenu.failedBody')));
}
