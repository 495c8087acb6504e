/** The text for a failed space request, or for an operation that could not be built. */
import { t } from '#/i18n/t';
import { SpaceOpError } from '#/spaces/core/ops/opFormat';
import { spaceErrorText } from '#/spaces/core/spaceTexts';

export function failureText(error: unknown): string {
  if (error instanceof SpaceOpError) return t('shared.space.err.tooLarge');
  return spaceErrorText(error) ?? t('shared.space.err.failed');
}
