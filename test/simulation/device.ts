/**
 * A headless client: the real sign-in, chat client, keys, store and engine of one account on one
 * device. It can be killed at any moment and restarted from what it had stored.
 */
import { abortError } from '#/base/errors';
import { apiDirectory } from '#/crypto/directory';
import { E2EE } from '#/crypto/E2EE';
import { createLiveChats, type LiveChatsEngine } from '#/engine/createLiveChats';
import type { EngineInput, IncomingMessage, LiveChats } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';
import { createChatApi } from '#/net/api/chatApi';
import { createAuthClient } from '#/net/auth/authClient';
import type { SessionStore } from '#/net/auth/sessionState';
import type { ChatApi } from '#/net/types';
import { openLocalStore } from '#/store/openLocalStore';
import type { LocalStore } from '#/store/types';
import { elapsedMs } from './clock';
import { faultyStore } from './faultyStore';
import { ADDRESS } from './world';

export interface Device {
  readonly id: string;
  readonly name: string;
  readonly userId: string;
  readonly store: LocalStore;
  readonly isRunning: boolean;
  /** Changes with every start and every kill. */
  readonly generation: number;
  readonly api: ChatApi;
  readonly chats: LiveChats;
  readonly e2ee: NonNullable<EngineInput['e2ee']>;
  /** Whether the user can see the app; true unless a test changes it. */
  isVisible: boolean;
  readonly rows: ChatRow[];
  readonly incoming: IncomingMessage[];
  readonly notices: string[];
  readonly errors: string[];
  /** The end of the latest store failure, in the time of `elapsedMs`. */
  readonly storeBrokenUntil: number;
  row(chatId: string): ChatRow | undefined;
  open(chatId?: string): void;
  start(): void;
  /** Stops all work in progress, as when the system kills the app. */
  kill(): void;
  /** Signs this device out for good. */
  signOut(): Promise<void>;
  /** Makes every read and write of the store fail for this long. */
  breakStore(ms: number): void;
  /** Until then nothing can be written, in the time of `elapsedMs`. */
  readonly storeFullUntil: number;
  /** Makes every write fail for this long. */
  fillStore(ms: number): void;
  /** How long each write of the store takes; no time unless a test changes it. */
  writeMs: number;
  /** Runs the fault right after the app has completed this many more store writes. */
  afterWrites(count: number, fault: () => void): void;
}

function memorySession(): SessionStore {
  let text: string | null = null;
  return {
    get: async () => text,
    set: async (value) => {
      text = value;
    },
    clear: async () => {
      text = null;
    },
  };
}

/** Stores are opened by name, so a run that repeats the ids of an earlier one needs other names. */
let storeCount = 0;

export async function createDevice(phone: string, name: string, id: string): Promise<Device> {
  const session = memorySession();
  const auth = createAuthClient({ baseUrl: ADDRESS, store: session, deviceLabel: () => id });
  await auth.requestOtp(phone);
  const user = await auth.verify(phone, '123456');
  if (!user.name) await auth.setName(name);
  const store = openLocalStore(user.id, `${id}-${storeCount++}`);
  await store.getMeta('warm-up');

  let rows: ChatRow[] = [];
  let running: ReturnType<typeof begin> | undefined;
  let activeId: string | undefined;
  let generation = 0;
  let brokenUntil = 0;
  let fullUntil = 0;
  let planned: { writesLeft: number; fault(): void } | undefined;
  const incoming: IncomingMessage[] = [];
  const notices: string[] = [];
  const errors: string[] = [];

  function begin() {
    const end = new AbortController();
    const client = createAuthClient({ baseUrl: ADDRESS, store: session });
    const account = { signal: end.signal, userId: user.id };
    const api = createChatApi({
      baseUrl: ADDRESS,
      getAccessToken: () => client.getAccessToken(),
      session: () => account,
      deviceId: async () => id,
      onUnauthorized: () => void client.recheck(),
    });
    const local = faultyStore(store, {
      killed: end.signal,
      isBroken: () => elapsedMs() < brokenUntil,
      isFull: () => elapsedMs() < fullUntil,
      writeMs: () => device.writeMs,
      onWritten() {
        if (planned && --planned.writesLeft === 0) planned.fault();
      },
    });
    const e2ee = new E2EE({
      userId: user.id,
      deviceId: id,
      kv: local.kv,
      directory: apiDirectory(api, user.id),
    });
    const input: EngineInput = {
      api,
      local,
      e2ee,
      meId: user.id,
      enabled: true,
      activeId,
      keepRemoved: true,
      isVisible: () => device.isVisible,
      setChats(change) {
        if (!end.signal.aborted) rows = change(rows);
      },
      onIncoming: (one) => incoming.push(one),
      onNotice: (text) => notices.push(text),
      onE2EEError: (error) => errors.push(error.code),
    };
    const engine: LiveChatsEngine = createLiveChats(input);
    return { engine, input, end, client };
  }

  const app = () => {
    if (!running) throw new Error(`${name} on ${id} is off`);
    return running;
  };

  function kill() {
    if (!running) return;
    running.end.abort(abortError('the app was killed'));
    running.engine.stop();
    running = undefined;
    generation += 1;
  }

  const device: Device = {
    id,
    isVisible: true,
    writeMs: 0,
    name: `${name}/${id}`,
    userId: user.id,
    store,
    incoming,
    notices,
    errors,
    get isRunning() {
      return running !== undefined;
    },
    get generation() {
      return generation;
    },
    get api() {
      return app().input.api;
    },
    get chats() {
      return app().engine.snapshot();
    },
    get e2ee() {
      return app().input.e2ee!;
    },
    get rows() {
      return rows;
    },
    get storeBrokenUntil() {
      return brokenUntil;
    },
    get storeFullUntil() {
      return fullUntil;
    },
    row: (chatId) => rows.find((row) => row.id === chatId),
    open(chatId) {
      activeId = chatId;
      if (!running) return;
      running.input = { ...running.input, activeId };
      running.engine.update(running.input);
    },
    start() {
      if (running) return;
      generation += 1;
      rows = [];
      running = begin();
    },
    kill,
    signOut() {
      const { client } = app();
      kill();
      return client.logout();
    },
    breakStore(ms) {
      brokenUntil = elapsedMs() + ms;
    },
    fillStore(ms) {
      fullUntil = elapsedMs() + ms;
    },
    afterWrites(count, fault) {
      planned = { writesLeft: count, fault };
    },
  };
  return device;
}
