/**
 * Votes and results of the open chat's polls. They lie on the server and are read when the chat
 * changed; what was read last is kept for the whole app, so that a chat opened again shows it at
 * once. A result that was asked for before the user voted is never shown after it.
 */
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import { isAbortError } from '#/base/errors';
import { createListeners, type Off } from '#/base/listeners';
import { t } from '#/i18n/t';
import { pollIds, pollVoteError, withVote } from '#/model/messages/polls';
import type { ChatRow } from '#/model/records';
import {
  createReadPolicies,
  failedRead,
  onReaderResume,
  readWait,
  recoverRead,
} from '#/net/http/readPolicy';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import type { ChatApi, PollState } from '#/net/types';

const GAP_MS = 1000;
const FIRST_READ_MS = 250;
const MAX_CHATS = 128;

interface Snapshot {
  states: ReadonlyMap<string, PollState>;
  /** What the last read asked for. */
  asked: ReadonlySet<string>;
  /** A vote, or the end of the poll, is on its way. */
  busy: ReadonlySet<string>;
}

interface Entry {
  snapshot: Snapshot;
  /** Moves at the start and at the end of every vote. */
  epoch: number;
  readonly generation: number;
  /** How many screens show it. */
  shownBy: number;
  readonly listeners: ReturnType<typeof createListeners>;
}

const EMPTY: Snapshot = { states: new Map(), asked: new Set(), busy: new Set() };

const policies = createReadPolicies();
const resets = createListeners();
const shown = new Set<Entry>();
let generation = 0;
/** By account, then by chat, in the order in which the entries were made. */
let cache = new WeakMap<AbortSignal, Map<string, Entry>>();

function show(entry: Entry, change: Partial<Snapshot>) {
  entry.snapshot = { ...entry.snapshot, ...change };
  entry.listeners.notify();
}

/** The engine stopped: nothing of it is shown or finished any more. */
export function forgetPolls(): void {
  generation += 1;
  cache = new WeakMap();
  for (const entry of shown) show(entry, EMPTY);
  resets.notify();
}

function entryOf(account: AbortSignal, chatId: string): Entry {
  const entries = cache.get(account) ?? new Map<string, Entry>();
  cache.set(account, entries);
  const known = entries.get(chatId);
  if (known) return known;
  if (entries.size >= MAX_CHATS) {
    const isIdle = ([, { shownBy, snapshot }]: [string, Entry]) =>
      shownBy === 0 && snapshot.busy.size === 0;
    const oldest = [...entries].find(isIdle);
    if (oldest) entries.delete(oldest[0]);
  }
  const listeners = createListeners();
  const entry = { snapshot: EMPTY, epoch: 0, generation, shownBy: 0, listeners };
  entries.set(chatId, entry);
  return entry;
}

export interface Polls {
  subscribe(listener: () => void): Off;
  snapshot(): Snapshot;
  /** Reads while the chat is shown; gives the end of that. */
  start(): Off;
  /** Call it with every change of the chat. */
  follow(ids: readonly string[], rev: number): void;
  toggle(messageId: string, option: number): void;
  close(messageId: string): void;
}

export function createPolls(
  api: Pick<ChatApi, 'pollSession'>,
  chatId: string,
  onError: (text: string) => void,
): Polls {
  const session = api.pollSession();
  const account = session.signal;
  const entry = entryOf(account, chatId);
  const { timing, budget } = policies(account, chatId);
  let wanted: { ids: readonly string[]; rev: number } = { ids: [], rev: 0 };
  let loop: SyncLoop | undefined;
  const isAlive = () => !account.aborted && entry.generation === generation;

  async function read(signal: AbortSignal): Promise<number | undefined> {
    if (signal.aborted || !isAlive() || budget.stopped) return undefined;
    const wait = readWait(timing, GAP_MS);
    if (wait > 0) return wait;
    const { ids, rev } = wanted;
    if (ids.length === 0) return undefined;
    if (entry.snapshot.busy.size > 0) return GAP_MS;
    const { epoch } = entry;
    timing.lastRun = Date.now();
    try {
      const states = await session.polls(chatId, [...ids], signal);
      if (signal.aborted || !isAlive()) return undefined;
      Object.assign(budget, { failures: 0, permanent: false });
      if (entry.epoch !== epoch) return GAP_MS;
      const byId = new Map(states.map((state) => [state.messageId, state]));
      show(entry, { states: byId, asked: new Set(ids) });
      return wanted.ids.join() === ids.join() && wanted.rev === rev ? undefined : GAP_MS;
    } catch (error) {
      if (signal.aborted || !isAlive()) return undefined;
      return failedRead(timing, budget, error) ? readWait(timing, GAP_MS) : undefined;
    }
  }

  /** One at a time for each poll. */
  async function act(messageId: string, call: () => Promise<PollState>) {
    if (!isAlive() || entry.snapshot.busy.has(messageId)) return;
    entry.epoch += 1;
    show(entry, { busy: new Set(entry.snapshot.busy).add(messageId) });
    try {
      const state = await call();
      if (!isAlive()) return;
      show(entry, { states: new Map(entry.snapshot.states).set(messageId, state) });
      Object.assign(budget, { failures: 0, stopped: false, permanent: false });
    } catch (error) {
      if (isAlive() && loop && !isAbortError(error)) onError(pollVoteError(error, t));
    } finally {
      entry.epoch += 1;
      if (isAlive()) {
        show(entry, { busy: new Set([...entry.snapshot.busy].filter((id) => id !== messageId)) });
        loop?.retryNow();
      }
    }
  }

  return {
    subscribe: entry.listeners.subscribe,
    snapshot: () => entry.snapshot,
    start() {
      const stopping = new AbortController();
      const own = createSyncLoop(() => read(stopping.signal), GAP_MS);
      const onAccountEnd = () => {
        stop();
        show(entry, EMPTY);
      };
      const offResume = onReaderResume(() => {
        recoverRead(budget);
        own.retryNow();
      });
      function stop() {
        stopping.abort();
        own.stop();
        offResume();
        account.removeEventListener('abort', onAccountEnd);
        if (loop !== own) return;
        loop = undefined;
        entry.shownBy -= 1;
        if (entry.shownBy === 0) shown.delete(entry);
      }
      loop = own;
      entry.shownBy += 1;
      shown.add(entry);
      account.addEventListener('abort', onAccountEnd, { once: true });
      own.arm(Math.max(FIRST_READ_MS, readWait(timing, GAP_MS)));
      return stop;
    },
    follow(ids, rev) {
      if (ids.join() === wanted.ids.join() && rev === wanted.rev) return;
      wanted = { ids, rev };
      loop?.wake();
    },
    toggle(messageId, option) {
      const state = entry.snapshot.states.get(messageId);
      if (!state || state.closed) return;
      void act(messageId, () => session.votePoll(chatId, messageId, withVote(state, option)));
    },
    close(messageId) {
      if (!entry.snapshot.states.get(messageId)?.canClose) return;
      void act(messageId, () => session.closePoll(chatId, messageId));
    },
  };
}

export interface PollsHandle {
  /** Another value after every change. */
  version: unknown;
  of(messageId: string): PollState | undefined;
  /** The server has no results of this poll any more. */
  gone(messageId: string): boolean;
  busy(messageId: string): boolean;
  toggle(messageId: string, option: number): void;
  close(messageId: string): void;
}

const nothing = () => {};
const IDLE: Polls = {
  subscribe: () => nothing,
  snapshot: () => EMPTY,
  start: () => nothing,
  follow: nothing,
  toggle: nothing,
  close: nothing,
};

export function usePolls(
  api: ChatApi | undefined,
  chat: ChatRow,
  onError: (text: string) => void,
): PollsHandle {
  const notify = useRef(onError);
  notify.current = onError;
  const chatId = chat.live && !chat.removed ? chat.id : undefined;
  const reset = useSyncExternalStore(resets.subscribe, () => generation);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reset cache needs a new entry.
  const polls = useMemo(
    () => (api && chatId ? createPolls(api, chatId, (text) => notify.current(text)) : IDLE),
    [api, chatId, reset],
  );
  const ids = useMemo(() => pollIds(chat.messages), [chat.messages]);
  useEffect(() => polls.follow(ids, chat.rev ?? 0), [polls, ids, chat.rev]);
  useEffect(() => polls.start(), [polls]);
  const snapshot = useSyncExternalStore(polls.subscribe, polls.snapshot);
  return useMemo(
    () => ({
      version: snapshot,
      of: (id) => snapshot.states.get(id),
      gone: (id) => snapshot.asked.has(id) && !snapshot.states.has(id),
      busy: (id) => snapshot.busy.has(id),
      toggle: polls.toggle,
      close: polls.close,
    }),
    [snapshot, polls],
  );
}
