/** Which of the app-wide sheets about spaces is open. */
import type { Account } from '#/app/account/account';
import { accountState } from '#/app/account/useAccount';
import type { ChatId } from '#/base/ids';
import { createStore } from '#/base/store';

/**
 * A group is held by its id alone, so the sheet shows the current row and not a copy from when it
 * was opened.
 */
export type SpaceSheet =
  | { name: 'new' }
  | { name: 'group'; groupId: ChatId }
  | { name: 'task'; text: string; fromEncrypted: boolean };

/**
 * One store per account; undefined while no sheet is open.
 */
export const spaceSheet = accountState(() => createStore<SpaceSheet | undefined>(undefined));

export const openGroupSpaces = (account: Account, groupId: ChatId) =>
  spaceSheet.of(account).set({ name: 'group', groupId });
