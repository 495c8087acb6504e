/**
 * Looks after the spaces that are not open. It loads each changed notes space to keep its reminders
 * in step, and any space with unsent operations, because loading also sends them. Loading takes
 * long, so a space in which somebody is writing has to wait.
 */
import type { ChatId, UserId } from '#/base/ids';
import { backoff } from '#/base/retry';
import { isWaiting, msLeft, NO_WAIT, type Wait, waitFor } from '#/base/wait';
import type { ChatRow } from '#/model/records';
import { createTicker } from '#/net/stream/syncLoop';
import { isLiveSpace } from '#/spaces/core/members/roles';
import type { ReminderPlanEntry } from '#/spaces/core/notes/taskQueries';
import type { TaskReminderQueue } from './reminderQueue';

export interface LoadedPlan {
  plan: ReminderPlanEntry[];
  /** Made from the cache and the unsent operations only, so the space must be loaded again. */
  offline: boolean;
}

export interface SpaceFollowerOptions {
  meId: UserId;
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
const QUIET_MS = 5000;
const MAX_QUIET_WAIT_MS = 60_000;

const isNotes = ({ spaceType }: ChatRow) => spaceType === 'notes';

export function createSpaceFollower({ meId, queue, load, withUnsent }: SpaceFollowerOptions) {
  /** The revision at which each space's reminders were last set. */
  const synced = new Map<string, ChatRow['rev']>();
  const denied = new Set<string>();
  const seenRevs = new Map<string, ChatRow['rev']>();
  /** How long each changed space waits. `longest` bounds the wait while it keeps changing. */
  const due = new Map<string, { quiet: Wait; longest: Wait }>();
  const timer = createTicker(() => void pass());
  let utcOffset = new Date().getTimezoneOffset();
  let closedSpaces: readonly ChatRow[] = [];
  let followedIds: readonly ChatId[] | undefined;
  let running: AbortController | undefined;
  let loadingId: ChatId | undefined;
  let resends = 0;
  let resendWait: Wait | undefined;

  // An unreadable outbox must not stop the reminders.
  const readUnsent = () => withUnsent().catch(() => new Set<string>());

  const isStale = (space: ChatRow) =>
    isNotes(space) && (!synced.has(space.id) || synced.get(space.id) !== space.rev);

  function noteChange({ id, rev }: ChatRow): void {
    const isNew = !seenRevs.has(id);
    if (!isNew && seenRevs.get(id) === rev) return;
    seenRevs.set(id, rev);
    // At the start, every space has to be loaded once.
    const longest = due.get(id)?.longest ?? waitFor(isNew ? 0 : MAX_QUIET_WAIT_MS);
    due.set(id, { quiet: waitFor(Math.min(QUIET_MS, msLeft(longest))), longest });
  }

  function planNext(): void {
    const waits = [resendWait, ...closedSpaces.map(({ id }) => due.get(id)?.quiet)];
    const next = Math.min(...waits.map((wait) => (wait ? msLeft(wait) : Infinity)));
    if (next < Infinity) timer.arm(next);
  }

  async function visit(space: ChatRow, signal: AbortSignal) {
    loadingId = space.id;
    const loaded = await load(space, signal);
    if (!loaded) return;
    const result = await queue.syncSpaceReminders(space.id, loaded.plan, { signal, userId: meId });
    if (loaded.offline) return;
    if (result === 'applied' || result === 'denied') synced.set(space.id, space.rev);
    if (result === 'denied') denied.add(space.id);
  }

  /** Replaces a pass that is under way. What that one was loading is still due. */
  async function pass() {
    stopPass();
    running = new AbortController();
    const { signal } = running;
    const unsent = await readUnsent();
    const isUnsent = ({ id }: ChatRow) => unsent.has(id);
    const others = closedSpaces.filter((space) => !isUnsent(space));
    for (const space of [...closedSpaces.filter(isUnsent), ...others]) {
      if (signal.aborted) return;
      if (!closedSpaces.some(({ id }) => id === space.id)) continue;
      const planned = due.get(space.id);
      const isDue = planned !== undefined && !isWaiting(planned.quiet);
      // A space that fails stays stale, and is tried again after its next change or `retry`.
      if (isUnsent(space) || (isDue && isStale(space))) await visit(space, signal).catch(() => {});
      if (isDue && !signal.aborted && due.get(space.id) === planned) due.delete(space.id);
    }
    const left = unsent.size > 0 ? await readUnsent() : unsent;
    if (signal.aborted) return;
    running = undefined;
    loadingId = undefined;
    const mustResend = closedSpaces.some(({ id }) => left.has(id));
    resendWait = mustResend ? waitFor(backoff(resends, MAX_RESEND_WAIT_MS)) : undefined;
    resends = mustResend ? resends + 1 : 0;
    planNext();
  }

  function stopPass() {
    running?.abort();
    running = undefined;
    loadingId = undefined;
    resendWait = undefined;
    timer.cancel();
  }

  function dropLost(ids: readonly string[]) {
    const key = (list?: readonly string[]) => list?.toSorted().join();
    if (key(ids) === key(followedIds)) return;
    for (const id of followedIds?.filter((old) => !ids.includes(old)) ?? []) {
      for (const known of [synced, seenRevs, due]) known.delete(id);
      void queue.clearSpaceReminders(id);
    }
    followedIds = ids;
    void queue.pruneSpaceReminders(ids);
  }

  return {
    update(chats: readonly ChatRow[], openId?: ChatId) {
      const spaces = chats.filter(isLiveSpace);
      // A list that has not been loaded yet says nothing about which spaces are gone.
      if (followedIds || chats.some(({ live }) => live)) {
        dropLost(spaces.filter(isNotes).map(({ id }) => id));
      }
      closedSpaces = spaces.filter(({ id }) => id !== openId);
      for (const space of spaces) noteChange(space);
      if (openId && openId === loadingId) void pass();
      else if (!running) planNext();
    },
    /** The connection is back, or the user has returned and may have allowed notifications. */
    retry() {
      for (const id of denied) synced.delete(id);
      denied.clear();
      // A task is due at a local time, which is another moment after a change of time zone.
      const before = utcOffset;
      utcOffset = new Date().getTimezoneOffset();
      if (utcOffset !== before) synced.clear();
      for (const { id } of closedSpaces) due.set(id, { quiet: NO_WAIT, longest: NO_WAIT });
      resends = 0;
      void pass();
    },
    /** An operation was left in the outbox of a space that is not open. */
    resend() {
      resends = 0;
      void pass();
    },
    stop() {
      closedSpaces = [];
      stopPass();
    },
  };
}
