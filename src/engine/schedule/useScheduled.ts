/** The scheduled messages of the open chat, read while their list is on screen. */
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { createListeners, type Off } from '#/base/listeners';
import type { ScheduleApi } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';
import { createReadPolicies, failedRead, readWait } from '#/net/http/readPolicy';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import type { ScheduledMessage } from '#/net/types';

const GAP_MS = 1000;

const policies = createReadPolicies();

interface Shown {
  /** Nothing before the first answer. */
  list?: ScheduledMessage[];
  failed: boolean;
}

export interface ScheduledList {
  subscribe(listener: () => void): Off;
  snapshot(): Shown;
  start(): Off;
  /** The chat's counts changed. */
  look(): void;
  /** The user asks: earlier failures are forgotten. */
  reload(): void;
}

const NOTHING: Shown = { failed: false };

export function createScheduledList(
  api: Pick<ScheduleApi, 'scheduleSession'>,
  chatId: string,
): ScheduledList {
  const listeners = createListeners();
  const session = api.scheduleSession();
  const account = session.signal;
  const { timing, budget } = policies(account, chatId);
  let shown = NOTHING;
  let asked = 0;
  let loop: SyncLoop | undefined;

  function show(next: Shown) {
    shown = next;
    listeners.notify();
  }

  async function read(signal: AbortSignal): Promise<number | undefined> {
    if (signal.aborted || budget.stopped) return undefined;
    const wait = readWait(timing, GAP_MS);
    if (wait > 0) return wait;
    const request = asked;
    timing.lastRun = Date.now();
    try {
      const list = await session.scheduled(chatId, signal);
      if (signal.aborted) return undefined;
      budget.failures = 0;
      show({ list, failed: false });
      return asked === request ? undefined : GAP_MS;
    } catch (error) {
      if (signal.aborted) return undefined;
      const mayRetry = failedRead(timing, budget, error);
      show({ ...shown, failed: true });
      return mayRetry ? readWait(timing, GAP_MS) : undefined;
    }
  }

  function look() {
    asked += 1;
    loop?.wake();
  }

  return {
    subscribe: listeners.subscribe,
    snapshot: () => shown,
    look,
    reload() {
      Object.assign(budget, { failures: 0, stopped: false, permanent: false });
      look();
    },
    start() {
      const stopping = new AbortController();
      const own = createSyncLoop(() => read(stopping.signal), GAP_MS);
      const onAccountEnd = () => {
        stop();
        show(NOTHING);
      };
      function stop() {
        stopping.abort();
        own.stop();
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
const IDLE: ScheduledList = {
  subscribe: () => nothing,
  snapshot: () => NOTHING,
  start: () => nothing,
  look: nothing,
  reload: nothing,
};

/** The account may have ended a moment ago. */
function listOf(api: ScheduleApi, chatId: string): ScheduledList {
  try {
    return createScheduledList(api, chatId);
  } catch {
    return IDLE;
  }
}

export function useScheduled(api: ScheduleApi | undefined, chat: ChatRow, visible: boolean) {
  const { id, rev, scheduled, scheduleFailed } = chat;
  const list = useMemo(() => (api && visible ? listOf(api, id) : IDLE), [api, id, visible]);
  useEffect(() => list.start(), [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: any of them tells of another list.
  useEffect(() => list.look(), [list, rev, scheduled, scheduleFailed]);
  const shown = useSyncExternalStore(list.subscribe, list.snapshot);
  return useMemo(() => ({ ...shown, reload: list.reload }), [shown, list]);
}
