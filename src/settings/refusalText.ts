/** Turns the server's refusal of an account request into a text. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusalOf } from '#/model/chats/refusals';

export const MIN_PASSWORD = 8;
export const MAX_PASSWORD = 64;

/** Text keys by error code, for every request that sends the two-step password. */
export const PASSWORD_REFUSALS = {
  wrong_password: 'shared.twoStep.wrong',
  two_step_locked: 'shared.twoStep.locked',
  reauth_required: 'shared.twoStep.reauth',
} as const;

export function refusalText(error: unknown, keys: Record<string, TextKey>, otherKey: TextKey) {
  const { code } = refusalOf(error);
  return t(Object.entries(keys).find(([known]) => known === code)?.[1] ?? otherKey);
}

/** For removals: what the server no longer knows is gone already. */
export const isNotFound = (error: unknown) => refusalOf(error).status === 404;
