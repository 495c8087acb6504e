/** What the spaces of one account share. */
import type { Account } from '#/app/account/account';
import { accountState } from '#/app/account/useAccount';
import type { ChatId } from '#/base/ids';
import { createListeners } from '#/base/listeners';
import { createSpaceOutbox, forgetSpace } from '#/spaces/core/sync/spaceStorage';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';
import type { SpaceRosterCache } from '#/spaces/shell/types';

export const spaceOutbox = accountState(({ local }) => local && createSpaceOutbox(local));

/** Notified when a screen or a job has ended and may have left operations in the outbox. */
export const leftUnsent = accountState(() => createListeners());

export const spaceRosters = accountState((): SpaceRosterCache => new Map());

/** Removes everything that this device has of a space that the user left, deleted or lost. */
export function dropSpace(account: Account, chatId: ChatId): void {
  const outbox = spaceOutbox.of(account);
  if (!account.local || !outbox) return;
  spaceRosters.of(account).delete(chatId);
  void taskReminders.clearSpaceReminders(chatId);
  forgetSpace(account.local, outbox, chatId).catch(() => {
    // The entries stay in the encrypted store, where no screen shows them.
  });
}
