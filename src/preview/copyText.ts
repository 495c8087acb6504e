import { t } from '#/i18n/t';
import { copyWithToast } from '#/ui/overlays/copying';

/** Copies a text of the previewed file and says whether that worked. */
export function copyText(text: string): void {
  void copyWithToast(text, t('shared.preview.copied'), t('shared.preview.copyFailed'));
}
