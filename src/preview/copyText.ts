import { t } from '#/i18n/t';
import { clipboard } from '#/platform/clipboard';
import { toast } from '#/ui/overlays/toast';

/** Copies a text of the previewed file and says whether that worked. */
export function copyText(text: string): void {
  clipboard.copyText(text).then(
    () => toast(t('shared.preview.copied')),
    () => toast(t('shared.preview.copyFailed')),
  );
}
