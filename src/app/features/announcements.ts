/** The server operator's announcements, shown above the chat list. */
import { accountState } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import {
  createServerAnnouncements,
  useServerAnnouncements,
} from '#/net/notices/serverAnnouncements';

/**
 * Runs one announcement board per account and feeds what it holds to the inbox screen.
 */
const board = accountState(createServerAnnouncements);

export const announcements: Feature = {
  startAccount(account) {
    // Without a user id the board isn't run. What `run()` returns is called when the account ends.
    if (account.userId) account.onEnd(board.of(account).run());
  },
  useInboxInputs: () => ({ announcements: useServerAnnouncements(board.use()) }),
};
