/** The engine over a server that answers from memory and a store that is a map. */
import { createLiveChats } from '#/engine/createLiveChats';
import type { EngineInput } from '#/engine/liveChats.types';
import type { ChatRow, Conversation } from '#/model/records';
import type { ChatApi, StreamEvent } from '#/net/types';
import type { LocalStore } from '#/store/types';

const ME = 'u0';

export function conversation(at: number, lastSeq = 1): Conversation {
  const id = `c${at}`;
  // Each chat is a second younger than the one before it, and a new message adds a millisecond:
  // chat 3 at `lastSeq` 2 is 3.002 s after the start. A few changes thus leave the chats in the
  // same order of time.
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

/** Methods that are not given call `onCall` and resolve to undefined. */
const standIn = <T extends object>(given: Partial<T>, onCall = () => {}): T =>
  new Proxy(given, {
    get: (of, name) => Reflect.get(of, name) ?? (async () => onCall()),
  }) as T;

export function server(count: number, isAnswering = true) {
  const chats = Array.from({ length: count }, (_, at) => conversation(at));
  // Until the engine opens the stream, a change notifies nobody.
  let notify: (event: StreamEvent) => void = () => {};
  let requests = 0;
  const countRequest = () => {
    requests++;
  };
  const never = new Promise<never>(() => {});
  const { signal } = new AbortController();
  const session = { signal, check: () => {} };
  const api = standIn<ChatApi>(
    {
      list: async () => {
        countRequest();
        // A copy, because `change` replaces items of `chats` in place, and a list handed out
        // earlier must stay as it was.
        return isAnswering ? [...chats] : never;
      },
      conversation: async (id) => {
        countRequest();
        return chats[Number(id.slice(1))]!;
      },
      gone: async () => {
        countRequest();
        return [];
      },
      canCreateChannels: () => false,
      serverNow: () => null,
      setLocalMedia: () => {},
      onAnswer: () => () => {},
      // No `onCall` is passed, so calls on a session do not count as requests.
      sendSession: () => standIn(session) as ReturnType<ChatApi['sendSession']>,
      stream: (onEvent) => {
        notify = onEvent;
        if (isAnswering) onEvent('ready');
        return never;
      },
    },
    countRequest,
  );
  return {
    api,
    requests: () => requests,
    change(at: number) {
      // The chat is replaced before the event goes out, so a request made in response finds the
      // new version.
      chats[at] = conversation(at, chats[at]!.lastSeq + 1);
      notify({ type: 'conv', conv: `c${at}` });
    },
  };
}

export function memoryStore(meta = new Map<string, string>(), onWrite = () => {}): LocalStore {
  return standIn<LocalStore>(
    {
      getMeta: async (key) => meta.get(key) ?? null,
      setMeta: async (key, value) => {
        onWrite();
        if (value === null) meta.delete(key);
        else meta.set(key, value);
      },
      list: async () => [],
      maxSeq: async () => 0,
    },
    onWrite,
  );
}

export function start(api: ChatApi, local: LocalStore) {
  let rows: ChatRow[] = [];
  const input: EngineInput = {
    api,
    local,
    meId: ME,
    enabled: true,
    isVisible: () => true,
    setChats(change) {
      // What `change` returns is kept as it is, not copied, so callers can tell by identity
      // whether the list or a row is new.
      rows = change(rows);
    },
  };
  const engine = createLiveChats(input);
  return { engine, rows: () => rows };
}
