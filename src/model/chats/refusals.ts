/** The texts shown when the server refuses a message or a request to turn on encryption. */
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import { nameOf } from '#/model/people/people';

export interface Refusal {
  status?: number;
  code?: string;
  userIds?: UserId[];
  /** Whole seconds to wait. */
  retryAfter?: number;
}

/** Status and code of any failure, an empty record for one that has none. */
export const refusalOf = (error: unknown): Refusal =>
  typeof error === 'object' && error !== null ? error : {};

export function groupE2eeError(error: unknown): string {
  const { code, userIds } = refusalOf(error);
  switch (code) {
    case 'members_without_keys':
      return userIds?.length
        ? t('shared.groupE2ee.noKeysNamed', { names: userIds.map(nameOf).join(', ') })
        : t('shared.groupE2ee.noKeys');
    case 'group_too_large':
      return t('shared.groupE2ee.tooLarge');
    case 'forbidden':
      return t('shared.groupE2ee.notAdmin');
    default:
      return t('shared.groupE2ee.failed');
  }
}

/** Returns no text when the caller's general failure text should be used. */
export const directE2eeError = (error: unknown) =>
  refusalOf(error).code === 'members_without_keys' ? t('shared.directE2ee.noKeys') : undefined;

export const sendRefusedText = (error: unknown) =>
  t(refusalOf(error).status === 413 ? 'shared.message.tooLarge' : 'shared.message.rejected');
