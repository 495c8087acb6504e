/** The periods after which messages may delete themselves, and what they are called. */

import { keyIn, t } from '#/i18n/t';
import type { Conversation } from '#/model/records';

const DAY = 86_400;
/** Seconds; 0 keeps messages. */
const CHOICES = [0, DAY, 3 * DAY, 7 * DAY, 30 * DAY, 90 * DAY];

/** The period that is in force in the chat; 0 keeps messages. */
export const retentionMs = (chat: Conversation) => (chat.settings?.effective.retention ?? 0) * 1000;

export const retentionOptions = () =>
  CHOICES.map((value) => ({ value, label: t(keyIn('shared.retention.opt', value)) }));

export const retentionShort = (seconds: number) =>
  seconds !== 0 && CHOICES.includes(seconds)
    ? t(keyIn('shared.retention.short', seconds))
    : t('shared.retention.seconds', { n: seconds });
