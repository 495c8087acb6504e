/** The scheduled messages of the open chat, read while their list is on screen. */
import { useEffect, useMemo } from 'react';
import type { ChatId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import { createStore, patch, type Store, useStore } from '#/base/store';
import type { ScheduleApi } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';
import {
  createReadPolicies,
  failedRead,
  readWait,
  recoverRead,
  skipBackoff,
} from '#/net/http/readPolicy';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import type { ScheduledMessage } from '#/net/types';

/**
 * This one gap limits how soon a read may follow the last one, sets the wait before a repeated
 * read, and is handed to the sync loop.
 */
const GAP_MS = 1000;

/**
 * Created once for the module, so a list made anew for the same account and chat gets back the
 * timing and failure budget of the one before.
 */
const policies = createReadPolicies();

interface Shown {
  /** Undefined until the first answer. */
  list?: ScheduledMessage[];
  failed: boolean;
}

export interface ScheduledList {
  readonly shown: Store<Shown>;
  start(): Off;
  /** The chat's counts changed. */
  refresh(): void;
  /** A reload that the user asked for; it resets the failure count and the back-off. */
  reload(): void;
}

const NOTHING: Shown = { failed: false };

export function createScheduledList(
  api: Pick<ScheduleApi, 'scheduleSession'>,
  chatId: ChatId,
): ScheduledList {
  const session = api.scheduleSession();
  const account = session.signal;
  const { timing, budget } = policies(account, chatId);
  const shown = createStore(NOTHING);
  let refreshes = 0;
  let loop: SyncLoop | undefined;

  // Resolves to the milliseconds until the next read, or to undefined if none is due before the
  // next wake.
  async function read(signal: AbortSignal): Promise<number | undefined> {
    if (signal.aborted || budget.stopped) return undefined;
    const wait = readWait(timing, GAP_MS);
    if (wait > 0) return wait;
    // A refresh during the request may concern a change that the answer misses. If this is 3 and
    // the counter stands at 4 afterwards, another read follows after the gap.
    const request = refreshes;
    timing.lastRun = Date.now();
    try {
      const list = await session.scheduled(chatId, signal);
      // A late answer must not overwrite the store, which the end of the account may have emptied
      // meanwhile.
      if (signal.aborted) return undefined;
      budget.failures = 0;
      shown.set({ list, failed: false });
      return refreshes === request ? undefined : GAP_MS;
    } catch (error) {
      if (signal.aborted) return undefined;
      const mayRetry = failedRead(timing, budget, error);
      // Only the flag is patched, so a list that was read earlier stays on screen.
      patch(shown, { failed: true });
      return mayRetry ? readWait(timing, GAP_MS) : undefined;
    }
  }

  function refresh() {
    refreshes += 1;
    loop?.wake();
  }

  return {
    shown,
    refresh,
    reload() {
      // Budget and back-off are reset before the wake, because a read returns without a request
      // while either holds it back.
      Object.assign(budget, { failures: 0, stopped: false, permanent: false });
      skipBackoff(timing);
      refresh();
    },
    start() {
      // The failure count outlives the list, so one that gave up earlier would never read again.
      recoverRead(budget);
      const stopping = new AbortController();
      const own = createSyncLoop(() => read(stopping.signal), GAP_MS);
      const onAccountEnd = () => {
        stop();
        shown.set(NOTHING);
      };
      function stop() {
        stopping.abort();
        own.stop();
        // A later start may have put its own loop here, and stopping this one must not cut that
        // off from refreshes.
        if (loop === own) loop = undefined;
        account.removeEventListener('abort', onAccountEnd);
      }
      loop = own;
      account.addEventListener('abort', onAccountEnd, { once: true });
      own.arm(0);
      return stop;
    },
  };
}

const nothing = () => {};
/**
 * One shared object for a hidden list, an absent API or an ended account, so the hook needs no
 * special case and its memo stays stable.
 */
const IDLE: ScheduledList = {
  shown: createStore(NOTHING),
  start: () => nothing,
  refresh: nothing,
  reload: nothing,
};

/** The account may have ended a moment ago. */
function listOf(api: ScheduleApi, chatId: ChatId): ScheduledList {
  try {
    return createScheduledList(api, chatId);
  } catch {
    return IDLE;
  }
}

export function useScheduled(api: ScheduleApi | undefined, chat: ChatRow, visible: boolean) {
  const { id, rev, scheduled, scheduleFailed } = chat;
  const list = useMemo(() => (api && visible ? listOf(api, id) : IDLE), [api, id, visible]);
  // This effect comes before the refreshing one, so the loop already exists when that one first
  // wakes it. Hiding the list switches to IDLE, and the cleanup then stops the loop.
  useEffect(() => list.start(), [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them signals a changed list.
  useEffect(() => list.refresh(), [list, rev, scheduled, scheduleFailed]);
  const shown = useStore(list.shown);
  return useMemo(() => ({ ...shown, reload: list.reload }), [shown, list]);
}
