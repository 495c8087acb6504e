import { t } from '#/i18n/t';
import { clipboard } from '#/platform/clipboard';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';

/** Copies the text and shows `done` as a toast. Resolves to false, after an alert, if that fails. */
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
