/** Work on a space whose screen is not open. Loaded on first use. */
import type { Account } from '#/app/account/account';
import { ApiError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { storedText, t } from '#/i18n/t';
import type { ChatRow, SpaceType } from '#/model/records';
import { chatApi } from '#/net/clients';
import { planReminders } from '#/spaces/core/notes/taskQueries';
import { createTask } from '#/spaces/core/ops/builders';
import { loadSpaceHeadless, sendOpToSpace } from '#/spaces/core/sync/spaceJobs';
import type { SpaceOptions } from '#/spaces/core/sync/types';
import { type MakeTask, NEW_SPACE } from '#/spaces/notes/tasks/taskDraft';
import { toast } from '#/ui/overlays/toast';
import { leftUnsent, spaceOutbox } from './spaceState';

const optionsFor = (
  account: Account,
  chatId: ChatId,
  type: SpaceType,
  signal = account.signal,
): SpaceOptions => ({
  chatId,
  type,
  meId: account.userId!,
  transport: chatApi,
  outbox: spaceOutbox.of(account),
  cache: account.local,
  signal,
});

/** Reads the space and sends what waits. For a notes space it gives the user's reminders. */
export async function loadSpace(
  account: Account,
  { id, spaceType = 'notes' }: ChatRow,
  signal: AbortSignal,
) {
  const { state, ready, offline } = await loadSpaceHeadless(
    optionsFor(account, id, spaceType, signal),
  );
  if (state.type !== 'notes' || !ready) return undefined;
  return { plan: planReminders(state, account.userId!, Date.now()), offline };
}

/** Makes tasks for one opening of the sheet. A retry uses the space that the first try created. */
export function taskMaker(account: Account): MakeTask {
  const myTasks = storedText('mob.space.myTasks');
  let createdId: string | undefined;
  return async function makeTaskIn(target, fields) {
    const { op } = createTask(fields);
    const isNew = target === NEW_SPACE;
    if (isNew) createdId ??= await account.engine.snapshot().createSpace(myTasks, 'notes');
    const chatId = isNew ? createdId! : target;
    const { id, status, error } = await sendOpToSpace(optionsFor(account, chatId, 'notes'), op);
    if (status === 'rejected') {
      // The sheet reports the refusal, so the space's banner need not show it again.
      await spaceOutbox.of(account)?.remove(id);
      throw new ApiError(403, error ?? 'forbidden', '');
    }
    if (status === 'failed') leftUnsent.of(account).notify();
    const name = isNew
      ? myTasks
      : (account.chats.get().find((chat) => chat.id === chatId)?.name ?? '');
    toast(
      t(status === 'failed' ? 'mob.space.makeTask.queued' : 'mob.space.makeTask.done', { name }),
    );
  };
}
