/** What the settings say about where history is kept and when it deletes itself. */
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { retentionOptions } from './retention';

export const storageChatHelp = (isGroup = false) =>
  t(isGroup ? 'shared.copy.storageGroupHelp' : 'shared.copy.storageChatHelp');
export const deviceWarning = (isGroup = false) =>
  t(isGroup ? 'shared.copy.deviceWarningGroup' : 'shared.copy.deviceWarning');
export const serverWarning = () => t('shared.copy.serverWarning');

export const storageGeneralHelp = () => t('shared.copy.storageGeneralHelp');
export const deviceWarningGeneral = () => t('shared.copy.deviceWarningGeneral');
export const serverWarningGeneral = () => t('shared.copy.serverWarningGeneral');
export const wipeWarning = () => t('shared.copy.wipeWarning');

export const retentionDirectHelp = () => t('shared.copy.retentionDirectHelp');
export const retentionGroupAdminHelp = () => t('shared.copy.retentionGroupAdminHelp');
export const retentionGroupMemberHelp = () => t('shared.copy.retentionGroupMemberHelp');
export const retentionNote = () => t('shared.copy.retentionNote');

/**
 * Whether the change could delete messages. Periods are in seconds, 0 keeps messages for ever, and
 * a missing value counts as shorter.
 */
export function shortensRetention(current: number, next: number | null | undefined): boolean {
  if (next === null || next === undefined) return true;
  return next > 0 && (current === 0 || next < current);
}

/** Names the general period where it is known. */
export function followGeneralRetentionLabel(
  { retention, ownRetention }: Pick<ChatRow, 'retention' | 'ownRetention'>,
  generalRetention?: number,
): string {
  const period = generalRetention ?? (retention === null ? ownRetention : undefined);
  const value = retentionOptions().find((option) => option.value === period)?.label;
  return value ? t('mob.sheet.followGeneralWith', { value }) : t('mob.sheet.followGeneral');
}
