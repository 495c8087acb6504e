/**
 * Reads the results of the open chat's polls whenever the chat changes, and sends votes. The answer
 * to a read that started before a vote is discarded, because it would hide that vote.
 */
import { useEffect, useMemo, useRef } from 'react';
import { isAbortError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import { deliveryRetryDelay, sleep } from '#/base/retry';
import { isSame } from '#/base/sameRecord';
import { createStore, patch, type Store, useStore } from '#/base/store';
import { isWaiting, msLeft, waitFor } from '#/base/wait';
import { t } from '#/i18n/t';
import { pollIds, pollVoteError, withVote } from '#/model/messages/polls';
import type { ChatRow } from '#/model/records';
import {
  createReadPolicies,
  failedRead,
  onReaderResume,
  type ReadPolicy,
  readWait,
  recoverRead,
  skipBackoff,
} from '#/net/http/readPolicy';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import type { ChatApi, PollState } from '#/net/types';
import {
  NO_RESULTS,
  type PollCache,
  type PollResults,
  pollCacheOf,
  pollGeneration,
} from './pollCache';

const GAP_MS = 1000;
const FIRST_READ_MS = 250;
/** Few, because the card shows no sign of a vote on its way, and the user must hear of a failure. */
const REPEATS_WHILE_SHOWN = 4;
/** Not for longer, because the user may vote again on another device, and the last vote counts. */
const REPEAT_FOR_MS = 60_000;

const policies = createReadPolicies();

interface Reader extends ReadPolicy {
  readonly session: ReturnType<ChatApi['pollSession']>;
  readonly chatId: ChatId;
  readonly cache: PollCache;
  /** Also called after the chat was left. */
  onError(text: string): void;
  /** The polls in the chat, and the chat's revision. */
  wanted: { ids: readonly MessageId[]; rev: number };
  /** Set while the chat is shown. */
  loop?: SyncLoop;
}

const isCurrent = ({ session, cache }: Reader) =>
  !session.signal.aborted && cache.generation === pollGeneration.get();

/** Also true if the chat was closed and opened again, with another reader. */
const isShown = ({ cache }: Reader) => cache.shownBy > 0;

/** Returns the delay until the next read, or undefined if none is needed. */
async function readResults(reader: Reader, signal: AbortSignal): Promise<number | undefined> {
  const { cache, timing, budget } = reader;
  if (signal.aborted || !isCurrent(reader) || budget.stopped) return undefined;
  const wait = readWait(timing, GAP_MS);
  if (wait > 0) return wait;
  const { wanted } = reader;
  if (wanted.ids.length === 0) return undefined;
  if (cache.results.get().busy.size > 0) return GAP_MS;
  const { epoch } = cache;
  timing.lastRun = Date.now();
  try {
    const states = await reader.session.polls(reader.chatId, [...wanted.ids], signal);
    if (signal.aborted || !isCurrent(reader)) return undefined;
    Object.assign(budget, { failures: 0, permanent: false });
    if (cache.epoch !== epoch) return GAP_MS;
    const known = cache.results.get();
    // An equal result would render every row of the chat again.
    if (!isSame([[...known.states.values()], [...known.asked]], [states, wanted.ids])) {
      const byId = new Map(states.map((state) => [state.messageId, state]));
      patch(cache.results, { states: byId, asked: new Set(wanted.ids) });
    }
    return reader.wanted === wanted ? undefined : GAP_MS;
  } catch (error) {
    if (signal.aborted || !isCurrent(reader)) return undefined;
    return failedRead(timing, budget, error) ? readWait(timing, GAP_MS) : undefined;
  }
}

type PollRequest = () => Promise<PollState>;

/** Both kinds of request can be repeated: a vote replaces the user's earlier one. */
async function untilAnswered(reader: Reader, request: PollRequest): Promise<PollState> {
  const patience = waitFor(REPEAT_FOR_MS);
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await request();
    } catch (error) {
      const delay = deliveryRetryDelay(error, attempt, msLeft(patience));
      const isEnough = isShown(reader) && attempt >= REPEATS_WHILE_SHOWN;
      if (delay === undefined || isEnough) throw error;
      await sleep(delay, reader.session.signal);
      // Timers stand still while the app is in the background.
      if (!isWaiting(patience) || !isCurrent(reader)) throw error;
    }
  }
}

/** Sends a vote or a close request. Each poll has at most one in flight. */
async function changePoll(reader: Reader, messageId: MessageId, request: PollRequest) {
  const { cache } = reader;
  const { results } = cache;
  if (!isCurrent(reader) || results.get().busy.has(messageId)) return;
  cache.epoch += 1;
  patch(results, { busy: new Set(results.get().busy).add(messageId) });
  try {
    const state = await untilAnswered(reader, request);
    if (!isCurrent(reader)) return;
    patch(results, { states: new Map(results.get().states).set(messageId, state) });
    Object.assign(reader.budget, { failures: 0, stopped: false, permanent: false });
  } catch (error) {
    if (isCurrent(reader) && !isAbortError(error)) {
      const text = pollVoteError(error, t);
      // Outside the chat, the text alone doesn't say what failed.
      reader.onError(isShown(reader) ? text : t('mob.poll.notice', { text }));
    }
  } finally {
    cache.epoch += 1;
    if (isCurrent(reader)) {
      patch(results, { busy: new Set([...results.get().busy].filter((id) => id !== messageId)) });
      reader.loop?.retryNow();
    }
  }
}

function startReading(reader: Reader): Off {
  const { cache, session } = reader;
  // The failure count outlives the screen, so a reader that gave up earlier would never read again.
  recoverRead(reader.budget);
  const stopping = new AbortController();
  const loop = createSyncLoop(() => readResults(reader, stopping.signal), GAP_MS);
  const offReset = pollGeneration.subscribe(() => cache.results.set(NO_RESULTS));
  const offResume = onReaderResume(() => {
    recoverRead(reader.budget);
    skipBackoff(reader.timing);
    loop.retryNow();
  });
  function onAccountEnd() {
    stop();
    cache.results.set(NO_RESULTS);
  }
  function stop() {
    stopping.abort();
    loop.stop();
    offReset();
    offResume();
    session.signal.removeEventListener('abort', onAccountEnd);
    if (reader.loop !== loop) return;
    reader.loop = undefined;
    cache.shownBy -= 1;
  }
  reader.loop = loop;
  cache.shownBy += 1;
  session.signal.addEventListener('abort', onAccountEnd, { once: true });
  loop.arm(Math.max(FIRST_READ_MS, readWait(reader.timing, GAP_MS)));
  return stop;
}

export interface Polls {
  readonly results: Store<PollResults>;
  /** Starts reading, for as long as the chat is shown. Returns the function that stops it. */
  start(): Off;
  /** Call it with every change of the chat. */
  follow(ids: readonly MessageId[], rev: number): void;
  toggle(messageId: MessageId, option: number): void;
  close(messageId: MessageId): void;
}

export function createPolls(
  api: Pick<ChatApi, 'pollSession'>,
  chatId: ChatId,
  onError: (text: string) => void,
): Polls {
  const session = api.pollSession();
  const cache = pollCacheOf(session.signal, chatId);
  const policy = policies(session.signal, chatId);
  const reader: Reader = {
    ...policy,
    session,
    chatId,
    cache,
    onError,
    wanted: { ids: [], rev: 0 },
  };
  const stateOf = (messageId: MessageId) => cache.results.get().states.get(messageId);
  return {
    results: cache.results,
    start: () => startReading(reader),
    follow(ids, rev) {
      if (ids.join() === reader.wanted.ids.join() && rev === reader.wanted.rev) return;
      reader.wanted = { ids, rev };
      reader.loop?.wake();
    },
    toggle(id, option) {
      const state = stateOf(id);
      if (!state || state.closed) return;
      void changePoll(reader, id, () => session.votePoll(chatId, id, withVote(state, option)));
    },
    close(id) {
      if (stateOf(id)?.canClose) void changePoll(reader, id, () => session.closePoll(chatId, id));
    },
  };
}

export interface PollsHandle {
  of(messageId: MessageId): PollState | undefined;
  /** The server has no results of this poll any more. */
  gone(messageId: MessageId): boolean;
  busy(messageId: MessageId): boolean;
  toggle(messageId: MessageId, option: number): void;
  close(messageId: MessageId): void;
}

const nothing = () => {};
const IDLE: Polls = {
  results: createStore(NO_RESULTS),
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
  const reset = useStore(pollGeneration);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reset cache needs a new entry.
  const polls = useMemo(
    () => (api && chatId ? createPolls(api, chatId, (text) => notify.current(text)) : IDLE),
    [api, chatId, reset],
  );
  const ids = useMemo(() => pollIds(chat.messages), [chat.messages]);
  useEffect(() => polls.follow(ids, chat.rev ?? 0), [polls, ids, chat.rev]);
  useEffect(() => polls.start(), [polls]);
  const snapshot = useStore(polls.results);
  return useMemo(
    () => ({
      of: (id) => snapshot.states.get(id),
      gone: (id) => snapshot.asked.has(id) && !snapshot.states.has(id),
      busy: (id) => snapshot.busy.has(id),
      toggle: polls.toggle,
      close: polls.close,
    }),
    [snapshot, polls],
  );
}
