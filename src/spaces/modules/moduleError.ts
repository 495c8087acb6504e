/** What a failed module request means, and its text. */
import { ApiError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';

/**
 * A Map has no inherited names, so a code such as `constructor` finds nothing and gets the
 * fallback.
 */
const KEY_BY_CODE = new Map<string, TextKey>([
  ['module_conflict', 'shared.modules.conflict'],
  ['module_upgrade_incompatible', 'shared.modules.upgradeIncompatible'],
  ['module_inactive', 'shared.modules.inactive'],
  ['space_records_full', 'shared.space.err.recordsFull'],
  ['dashboard_client_outdated', 'shared.modules.dashboardClientOutdated'],
  ['module_full', 'shared.modules.full'],
  ['space_modules_full', 'shared.modules.installLimit'],
  ['invalid_request', 'shared.modules.checkInput'],
  ['forbidden', 'shared.modules.accessDenied'],
  ['not_found', 'shared.modules.accessDenied'],
]);

/**
 * Goes by the HTTP status, not the code. An outage gives false, which lets useGroupDashboards keep
 * its list and try again; true makes it clear the list.
 */
export const isAccessLost = (error: unknown) =>
  error instanceof ApiError && (error.status === 403 || error.status === 404);

export function moduleError(
  error: unknown,
  fallbackKey: TextKey = 'shared.space.err.failed',
): string {
  // Errors that aren't an ApiError, such as a bug in the calling code, get the fallback text too,
  // as do codes missing from the map.
  return t((error instanceof ApiError && KEY_BY_CODE.get(error.code)) || fallbackKey);
}
