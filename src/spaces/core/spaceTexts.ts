/** The user's texts for refusals of the server, for a space's row and for a member's access. */
import { ApiError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow } from '#/model/records';
import type { SpaceMember } from '#/net/records';
import { OUTDATED } from '#/spaces/core/sync/types';

const ERROR_KEYS = new Map<string, TextKey>([
  ['forbidden', 'shared.space.err.readOnly'],
  ['invalid_op', 'shared.space.err.invalid'],
  ['invalid_request', 'shared.space.err.invalid'],
  [OUTDATED, 'shared.space.err.outdated'],
  ['message_too_large', 'shared.space.err.tooLarge'],
  ['space_no_e2ee', 'shared.space.err.noE2ee'],
  ['owner_must_transfer', 'shared.space.err.ownerMustTransfer'],
  ['space_records_full', 'shared.space.err.recordsFull'],
  ['space_limit', 'shared.space.err.limit'],
]);

const LINK_ERROR_KEYS = new Map<string, TextKey>([
  ['forbidden', 'shared.space.err.linkForbidden'],
  ['space_full', 'shared.space.err.full'],
  ['group_frozen', 'shared.group.frozen'],
]);

const TYPE_KEYS = new Map<string, TextKey>([
  ['notes', 'shared.space.type.notes'],
  ['ledger', 'shared.space.type.ledger'],
  ['form', 'shared.space.type.form'],
  ['draw', 'shared.space.type.draw'],
]);

/** Null when the failure is not an answer of the server. */
export function spaceErrorText(error: unknown): string | null {
  if (!(error instanceof ApiError)) return null;
  const isRefusal = error.status >= 400 && error.status <= 499;
  return t(
    ERROR_KEYS.get(error.code) ??
      (isRefusal ? 'shared.space.err.invalid' : 'shared.space.err.failed'),
  );
}

export function linkErrorText(error: unknown): string {
  const key = error instanceof ApiError ? LINK_ERROR_KEYS.get(error.code) : undefined;
  return key ? t(key) : (spaceErrorText(error) ?? t('shared.space.err.failed'));
}

/** "Notes · 3 members". The row's `memberIds` leave the user out. */
export function spaceRowLine({
  spaceType,
  memberIds,
}: Pick<ChatRow, 'spaceType' | 'memberIds'>): string {
  const typeKey = spaceType && TYPE_KEYS.get(spaceType);
  const members = t('shared.members', { n: memberIds.length + 1 });
  return typeKey ? `${t(typeKey)} · ${members}` : members;
}

/** Where a member's access comes from; empty unless they are in a linked group. */
export function memberSourceText({
  source,
  groupRole,
}: Pick<SpaceMember, 'source' | 'groupRole'>): string {
  if (source === 'group') return t('shared.space.source.group');
  if (groupRole && source === 'override') return t('shared.space.source.override');
  return groupRole && source === 'direct' ? t('shared.space.source.direct') : '';
}
