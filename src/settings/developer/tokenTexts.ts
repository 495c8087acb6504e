/** The texts about bot tokens that depend on data. */
import { formatDateTime } from '#/i18n/formats';
import { t } from '#/i18n/t';
import type { BotToken } from '#/net/types';
import { PASSWORD_REFUSALS, refusalText } from '#/settings/refusalText';
import { Alert } from '#/ui/overlays/dialogs';

/**
 * The spread comes first, so an entry below wins if both maps have the same code.
 */
const REFUSALS = {
  ...PASSWORD_REFUSALS,
  reauth_required: 'shared.tokens.reauth',
  too_many_tokens: 'shared.tokens.tooMany',
} as const;

export const alertTokenFailed = (error: unknown) =>
  Alert.alert(t('shared.tokens.title'), refusalText(error, REFUSALS, 'shared.tokens.failed'));

const timeText = (time: string) => formatDateTime(new Date(time), { year: true });

/**
 * A missing lastUsed or expires needs its own wording and must not reach timeText, because new
 * Date(null) is a date in 1970 and new Date(undefined) is invalid.
 */
export const tokenDetailText = ({ created, lastUsed, expires }: BotToken) =>
  t('shared.tokens.detail', {
    created: timeText(created),
    used: lastUsed
      ? t('shared.tokens.usedAt', { when: timeText(lastUsed) })
      : t('shared.tokens.neverUsed'),
    ends: expires
      ? t('shared.tokens.endsAt', { when: timeText(expires) })
      : t('shared.tokens.noEnd'),
  });
