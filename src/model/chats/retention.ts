/** The periods after which messages may delete themselves, and what they are called. */
import { t } from '#/i18n/t';

const DAY = 86_400;
/** Seconds; 0 keeps messages. */
const CHOICES = [0, DAY, 3 * DAY, 7 * DAY, 30 * DAY, 90 * DAY];

export const retentionOptions = () =>
  CHOICES.map((value) => ({ value, label: t(`shared.retention.opt.${value}`) }));

export const retentionShort = (seconds: number) =>
  seconds !== 0 && CHOICES.includes(seconds)
    ? t(`shared.retention.short.${seconds}`)
    : t('shared.retention.seconds', { n: seconds });
