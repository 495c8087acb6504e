/**
 * Looks after the spaces that are not open. It loads each changed notes space to keep its reminders
 * in step, and any space with unsent operations, because loading also sends them.
 */
import { backoff } from '#/base/retry';
import type { ChatRow } from '#/model/records';
import { isLiveSpace } from '#/spaces/core/members/roles';
import type { ReminderPlanEntry } from '#/spaces/core/notes/taskQueries';
import type { TaskReminderQueue } from './reminderQueue';

export interface LoadedPlan {
  plan: ReminderPlanEntry[];
  /** Made from the cache and the unsent operations only, so the space must be loaded again. */
  offline: boolean;
}

export interface SpaceFollowerOptions {
  meId: string;
  queue: Pick<
    TaskReminderQueue,
    'syncSpaceReminders' | 'clearSpaceReminders' | 'pruneSpaceReminders'
  >;
  /** Reads the space and sends what waits. Gives a plan for a notes space that could be read. */
  load(space: ChatRow, signal: AbortSignal): Promise<LoadedPlan | undefined>;
  /** The ids of the spaces that have unsent operations. */
  withUnsent(): Promise<ReadonlySet<string>>;
}

const MAX_RESEND_WAIT_MS = 60_000;

const isNotes = ({ spaceType }: ChatRow) => spaceType === 'notes';

export function createSpaceFollower({ meId, queue, load, withUnsent }: SpaceFollowerOptions) {
  /** The revision at which each space's reminders were last set. */
  const synced = new Map<string, ChatRow['rev']>();
  const denied = new Set<string>();
  let utcOffset = new Date().getTimezoneOffset();
  let closedSpaces: readonly ChatRow[] = [];
  let closedKey = '';
  let followedIds: readonly string[] | undefined;
  let running: AbortController | undefined;
  let resendTimer: ReturnType<typeof setTimeout> | undefined;

  // An unreadable outbox must not stop the reminders.
  const readUnsent = () => withUnsent().catch(() => new Set<string>());

  function stopPass() {
    running?.abort();
    clearTimeout(resendTimer);
  }

  async function visit(space: ChatRow, signal: AbortSignal) {
    const loaded = await load(space, signal);
    if (!loaded) return;
    const result = await queue.syncSpaceReminders(space.id, loaded.plan, { signal, userId: meId });
    if (loaded.offline) return;
    if (result === 'applied' || result === 'denied') synced.set(space.id, space.rev);
    if (result === 'denied') denied.add(space.id);
  }

  async function pass(attempt = 0) {
    stopPass();
    if (closedSpaces.length === 0) return;
    running = new AbortController();
    const { signal } = running;
    const unsent = await readUnsent();
    for (const space of closedSpaces) {
      if (signal.aborted) return;
      const isStale =
        isNotes(space) && (!synced.has(space.id) || synced.get(space.id) !== space.rev);
      // A space that fails stays unrecorded, so the next pass tries it again.
      if (isStale || unsent.has(space.id)) await visit(space, signal).catch(() => {});
    }
    const left = unsent.size > 0 ? await readUnsent() : unsent;
    if (signal.aborted || !closedSpaces.some(({ id }) => left.has(id))) return;
    resendTimer = setTimeout(() => void pass(attempt + 1), backoff(attempt, MAX_RESEND_WAIT_MS));
  }

  function dropLost(ids: readonly string[]) {
    const key = (list?: readonly string[]) => list?.toSorted().join();
    if (key(ids) === key(followedIds)) return;
    for (const id of followedIds?.filter((old) => !ids.includes(old)) ?? []) {
      synced.delete(id);
      void queue.clearSpaceReminders(id);
    }
    followedIds = ids;
    void queue.pruneSpaceReminders(ids);
  }

  return {
    update(chats: readonly ChatRow[], openId?: string) {
      const spaces = chats.filter(isLiveSpace);
      // A list that has not been loaded yet says nothing about which spaces are gone.
      if (followedIds || chats.some(({ live }) => live)) {
        dropLost(spaces.filter(isNotes).map(({ id }) => id));
      }
      closedSpaces = spaces.filter(({ id }) => id !== openId);
      const before = closedKey;
      closedKey = closedSpaces.map(({ id, rev }) => `${id}:${rev}`).join();
      if (closedKey !== before) void pass();
    },
    /** The connection is back, or the user has returned and may have allowed notifications. */
    retry() {
      for (const id of denied) synced.delete(id);
      denied.clear();
      // A task is due at a local time, which is another moment after a change of time zone.
      const before = utcOffset;
      utcOffset = new Date().getTimezoneOffset();
      if (utcOffset !== before) synced.clear();
      void pass();
    },
    /** An operation was left in the outbox of a space that is not open. */
    resend: () => void pass(),
    stop() {
      closedSpaces = [];
      stopPass();
    },
  };
}
