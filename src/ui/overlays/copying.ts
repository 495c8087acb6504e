/** Copies text to the clipboard and tells the user how that went. */
import { t } from '#/i18n/t';
import { clipboard } from '#/platform/clipboard';
import { Alert } from './dialogs';
import { toast } from './toast';

/** Shows `done` as a toast. Resolves to false, after an alert, if copying fails. */
export async function copyToClipboard(text: string, done?: string): Promise<boolean> {
  try {
    await clipboard.copyText(text);
  } catch {
    Alert.alert(t('mob.rowMenu.failedTitle'), t('mob.rowMenu.failedBody'));
    return false;
  }
  if (done) toast(done);
  return true;
}

/** Shows the outcome as a toast. Without `failed`, only the absence of a toast shows a failure. */
export const copyWithToast = (text: string, done: string, failed?: string): Promise<void> =>
  clipboard.copyText(text).then(
    () => toast(done),
    () => {
      if (failed) toast(failed);
    },
  );
