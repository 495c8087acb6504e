/**
 * The engine with thousands of chats: unchanged chats must add almost nothing to a sync pass. The
 * server answers from memory and the store is a map, so that only the engine's own work counts.
 */
import { createLiveChats } from '#/engine/createLiveChats';
import type { EngineInput } from '#/engine/liveChats.types';
import type { ChatRow, Conversation } from '#/model/records';
import type { ChatApi, StreamEvent } from '#/net/types';
import type { LocalStore } from '#/store/types';
import type { Bench } from './measure';

const ME = 'u0';
const FRAME_MS = 16;

const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function conversation(at: number, lastSeq = 1): Conversation {
  const id = `c${at}`;
  const createdAt = new Date(Date.UTC(2026, 0, 1) + at * 1000 + lastSeq).toISOString();
  const member = { role: 'member' as const, lastReadSeq: 1 };
  return {
    id,
    kind: 'group',
    title: `Chat ${at}`,
    createdAt,
    lastSeq,
    unread: 0,
    rev: lastSeq,
    members: [ME, 'u1', 'u2'].map((userId) => ({ ...member, userId, name: userId })),
    settings: { retention: null, storage: null, effective: { retention: 0, storage: 'server' } },
    last: {
      id: `m${at}-${lastSeq}`,
      conversationId: id,
      senderId: 'u1',
      kind: 'text',
      body: `Message ${lastSeq}`,
      createdAt,
      seq: lastSeq,
    },
  };
}

/** Methods that are not given resolve to undefined. */
const standIn = <T extends object>(given: Partial<T>): T =>
  new Proxy(given, {
    get: (of, name) => Reflect.get(of, name) ?? (async () => undefined),
  }) as T;

function server(count: number, isAnswering = true) {
  const chats = Array.from({ length: count }, (_, at) => conversation(at));
  let notify: (event: StreamEvent) => void = () => {};
  let answered = 0;
  const never = new Promise<never>(() => {});
  const { signal } = new AbortController();
  const session = { signal, check: () => {} };
  const api = standIn<ChatApi>({
    list: async () => (isAnswering ? [...chats] : never),
    conversation: async (id) => {
      answered += 1;
      return chats[Number(id.slice(1))]!;
    },
    gone: async () => [],
    canCreateChannels: () => false,
    serverNow: () => null,
    setLocalMedia: () => {},
    onAnswer: () => () => {},
    sendSession: () => standIn(session) as ReturnType<ChatApi['sendSession']>,
    stream: (onEvent) => {
      notify = onEvent;
      if (isAnswering) onEvent('ready');
      return never;
    },
  });
  return {
    api,
    chats,
    answers: () => answered,
    change(at: number) {
      chats[at] = conversation(at, chats[at]!.lastSeq + 1);
      notify({ type: 'conv', conv: `c${at}` });
    },
  };
}

function memoryStore(meta = new Map<string, string>()): LocalStore {
  return standIn<LocalStore>({
    getMeta: async (key) => meta.get(key) ?? null,
    setMeta: async (key, value) => void (value === null ? meta.delete(key) : meta.set(key, value)),
    list: async () => [],
    maxSeq: async () => 0,
  });
}

function start(api: ChatApi, local: LocalStore) {
  let rows: ChatRow[] = [];
  const input: EngineInput = {
    api,
    local,
    meId: ME,
    enabled: true,
    isVisible: () => true,
    setChats(change) {
      rows = change(rows);
    },
  };
  const engine = createLiveChats(input);
  return { engine, rows: () => rows };
}

/** Milliseconds from the event for one changed chat to its updated row; the fastest of 8 rounds. */
async function changedPass(count: number): Promise<number> {
  const { api, change } = server(count);
  const { engine, rows } = start(api, memoryStore());
  while (!engine.snapshot().live) await sleep(20);
  await sleep(1500);
  let fastest = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 8; round++) {
    await sleep(350);
    const before = rows();
    const startedAt = performance.now();
    change(round);
    while (rows() === before) await new Promise((resolve) => setImmediate(resolve));
    fastest = Math.min(fastest, performance.now() - startedAt);
    const old = new Set(before);
    const made = rows().filter((row) => !old.has(row)).length;
    if (made !== 1) throw new Error(`${made} rows were made for one changed chat`);
  }
  engine.stop();
  return fastest;
}

export const benches: Bench[] = [
  {
    name: 'a pass over 5,000 chats where one changed, against one frame',
    limit: 1,
    ratio: async () => ({ measured: await changedPass(5000), baseline: FRAME_MS, unit: 'ms' }),
  },
  {
    name: 'the same pass, against one over 50 chats',
    limit: 15,
    ratio: async () => ({
      measured: await changedPass(5000),
      baseline: await changedPass(50),
      unit: 'ms',
    }),
  },
  {
    name: 'listing 1,000 stored chats before the server has answered, against one second',
    limit: 0.5,
    async ratio() {
      const chats = Array.from({ length: 1000 }, (_, at) => conversation(at));
      const store = memoryStore(new Map([['conversations', JSON.stringify(chats)]]));
      const startedAt = performance.now();
      const { engine, rows } = start(server(0, false).api, store);
      while (rows().length < 1000) await new Promise((resolve) => setImmediate(resolve));
      const measured = performance.now() - startedAt;
      engine.stop();
      return { measured, baseline: 1000, unit: 'ms' };
    },
  },
];
