/** The background work on an account's spaces: reminders, unsent operations, and clean-up. */
import type { Account } from '#/app/account/account';
import { onForeground } from '#/app/account/liveness';
import { isLiveSpace } from '#/spaces/core/members/roles';
import { createSpaceFollower } from '#/spaces/notes/reminders/spaceFollower';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';
import { dropSpace, spaceOutbox } from './spaceState';

export function followSpaces(account: Account): void {
  const { userId, chats, navigation, engine, events } = account;
  const outbox = spaceOutbox.of(account);
  if (!userId || !outbox) return;
  taskReminders.watchAccount();
  const follower = createSpaceFollower({
    meId: userId,
    queue: taskReminders,
    // An account without spaces never loads their engine.
    load: async (space, signal) => (await import('./spaceJobs')).loadSpace(account, space, signal),
    async withUnsent() {
      const waiting = (await outbox.list()).filter(({ rejected }) => !rejected);
      return new Set(waiting.map(({ chatId }) => chatId));
    },
  });
  const update = () => follower.update(chats.get(), navigation.state.get().openId);

  let wasConnected = false;
  function retryWhenConnected() {
    const { live, offline } = engine.snapshot();
    const isConnected = live && !offline;
    if (isConnected && !wasConnected) follower.retry();
    wasConnected = isConnected;
  }

  account.onEnd(
    follower.stop,
    chats.subscribe(update),
    navigation.state.subscribe(update),
    engine.subscribe(retryWhenConnected),
    events.streamReady.subscribe(follower.retry),
    onForeground(follower.retry),
    // The row may be gone by now, so this also runs for chats that were no spaces.
    events.chatEmptied.subscribe((chatId) => {
      const row = chats.get().find(({ id }) => id === chatId);
      if (!row || (row.type === 'space' && !isLiveSpace(row))) dropSpace(account, chatId);
    }),
  );
}
