/** What the user loses by leaving this server now. */
import { t } from '#/i18n/t';

let scheduledOnDevice = 0;

/** Messages that wait on this device for their time to be sent. */
export function setScheduledOnDevice(count: number): void {
  scheduledOnDevice = count;
}

export function leaveWarning(drafts: boolean, uploads: boolean, removing = false): string {
  const losses = [
    drafts && t('shared.server.lossDrafts'),
    uploads && t('shared.server.lossUploads'),
    !removing &&
      scheduledOnDevice > 0 &&
      t('shared.server.lossScheduled', { n: scheduledOnDevice }),
  ];
  return losses.filter(Boolean).join(' ');
}
