/** The background work on an account's spaces: reminders, unsent operations, and clean-up. */
import type { Account } from '#/app/account/account';
import { onConnected, onForeground } from '#/app/account/liveness';
import { createSpaceFollower } from '#/spaces/notes/reminders/spaceFollower';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';
import { dropLostSpaces } from './lostSpaces';
import { leftUnsent, spaceOutbox } from './spaceState';

/**
 * Everything started for the account is handed to `account.onEnd`, so it stops together with the
 * account.
 */
export function followSpaces(account: Account): void {
  const { userId, chats, navigation, engine, events } = account;
  const outbox = spaceOutbox.of(account);
  // Without a local store there is no outbox, and then neither reminders nor resending start.
  if (!userId || !outbox) return;
  taskReminders.watchAccount();
  const follower = createSpaceFollower({
    meId: userId,
    queue: taskReminders,
    // An account without spaces never loads their engine.
    load: async (space, signal) => (await import('./spaceJobs')).loadSpace(account, space, signal),
    async withUnsent() {
      // Operations that the server refused don't count as waiting. With a refused one in space A
      // and two open ones in space B, the result holds just B.
      const waiting = (await outbox.list()).filter(({ rejected }) => !rejected);
      return new Set(waiting.map(({ chatId }) => chatId));
    },
  });
  // Reads both stores when called, so a change in either one passes the follower a current pair of
  // chat list and open space.
  const update = () => follower.update(chats.get(), navigation.state.get().openId);

  account.onEnd(
    follower.stop,
    chats.subscribe(update),
    navigation.state.subscribe(update),
    onConnected(engine, follower.retry),
    events.streamReady.subscribe(follower.retry),
    leftUnsent.of(account).subscribe(follower.resend),
    onForeground(follower.retry),
    dropLostSpaces(account),
  );
}
