/**
 * A phone without a screen: the real sign-in, chat client, keys, store and engine of one account on
 * one device. It can be killed at any moment and started again on what it had stored.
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
import { tracked } from './clock';
import { ADDRESS } from './world';

export interface Device {
  readonly name: string;
  readonly userId: string;
  readonly store: LocalStore;
  readonly isRunning: boolean;
  /** Counts the starts. */
  readonly life: number;
  /**
   * This, `chats` and `e2ee` belong to the current run: reading them while the app is off throws,
   * so check `isRunning` first.
   */
  readonly api: ChatApi;
  readonly chats: LiveChats;
  readonly e2ee: NonNullable<EngineInput['e2ee']>;
  /** Whether the user can see the app; true unless a test changes it. */
  isVisible: boolean;
  /**
   * Still readable after a kill, with what was last shown; the next start empties it.
   */
  readonly rows: ChatRow[];
  readonly news: IncomingMessage[];
  readonly notices: string[];
  readonly errors: string[];
  /** When its store failed last, or will for the last time. */
  readonly storeFailedAt: number;
  row(chatId: string): ChatRow | undefined;
  open(chatId?: string): void;
  start(): void;
  /** Nothing that was under way goes on, as when the system ends the app. */
  kill(): void;
  /** Ends the sign-in here for good. */
  signOut(): Promise<void>;
  /** For so long the app can neither read nor write what it stored. */
  breakStore(ms: number): void;
}

/**
 * The text lives in the closure, which `createDevice` makes once per device, so a sign-in outlasts
 * a kill and each new run finds it.
 */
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

/** After the end every call fails: nothing of a dead app is written. */
function mortal(store: LocalStore, end: AbortSignal, isBroken: () => boolean): LocalStore {
  // Runs before a call, to refuse new work, and again after it, because the app may have ended
  // during the wait. The caller then gets the abort error instead of a result and can't carry on.
  const check = () => {
    if (end.aborted) throw abortError('the app has ended');
  };
  const guard = (target: object): unknown =>
    new Proxy(target, {
      get(of, name) {
        const member = Reflect.get(of, name);
        // Nested parts such as `kv` are wrapped as well; otherwise the keys, which get only
        // `local.kv`, would bypass the checks.
        if (typeof member === 'object' && member) return guard(member);
        if (typeof member !== 'function') return member;
        return async (...args: unknown[]) => {
          check();
          if (isBroken()) throw new Error('disk I/O error');
          // Applied to the real object, not the proxy, so calls the store makes on itself are not
          // checked again.
          const result = await tracked('store', member.apply(of, args));
          check();
          return result;
        };
      },
    });
  return guard(store) as LocalStore;
}

/**
 * Signs in and opens the store, but leaves the app off: `start` must follow before the chats can
 * be used.
 */
export async function createDevice(phone: string, name: string, id: string): Promise<Device> {
  const session = memorySession();
  const auth = createAuthClient({ baseUrl: ADDRESS, store: session, deviceLabel: () => id });
  await auth.requestOtp(phone);
  const user = await auth.verify(phone, '123456');
  if (!user.name) await auth.setName(name);
  const store = openLocalStore(user.id, id);
  await store.getMeta('warm-up');

  let rows: ChatRow[] = [];
  let running: ReturnType<typeof begin> | undefined;
  // Kept outside the run, so a chat opened while the app is off is the active one at the next
  // start.
  let activeId: string | undefined;
  let life = 0;
  // Also outlasts a kill: an app restarted within the broken time still can't use its store.
  let brokenUntil = 0;
  // These lists collect over all runs; `start` doesn't empty them.
  const news: IncomingMessage[] = [];
  const notices: string[] = [];
  const errors: string[] = [];

  // Builds one run from new parts. Only the session, the store and the variables above carry over
  // from the run before.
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
    const local = mortal(store, end.signal, () => Date.now() < brokenUntil);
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
      // A late change from an ended run is dropped, or it would alter the rows of the next one.
      setChats(change) {
        if (!end.signal.aborted) rows = change(rows);
      },
      onIncoming: (one) => news.push(one),
      onNotice: (text) => notices.push(text),
      onE2EEError: (error) => errors.push(error.code),
    };
    const engine: LiveChatsEngine = createLiveChats(input);
    return { engine, input, end, client };
  }

  const needed = () => {
    if (!running) throw new Error(`${name} on ${id} is off`);
    return running;
  };

  function kill() {
    if (!running) return;
    // Aborting comes before `stop`, so any store call made while the engine stops already fails.
    running.end.abort(abortError('the app has ended'));
    running.engine.stop();
    running = undefined;
    // Both start and kill raise this: 1 while first running, 2 after the kill, 3 when started
    // again. A value noted earlier therefore differs as soon as the app is killed, even if it
    // stays off.
    life += 1;
  }

  const device: Device = {
    isVisible: true,
    name: `${name}/${id}`,
    userId: user.id,
    store,
    news,
    notices,
    errors,
    get isRunning() {
      return running !== undefined;
    },
    get life() {
      return life;
    },
    get api() {
      return needed().input.api;
    },
    get chats() {
      return needed().engine.snapshot();
    },
    get e2ee() {
      return needed().input.e2ee!;
    },
    get rows() {
      return rows;
    },
    get storeFailedAt() {
      // This can lie ahead. After `breakStore(8000)` at time 1000 it is 9000, so a text written at
      // 3000 doesn't count as kept, since 9000 is not below 3000.
      return brokenUntil;
    },
    row: (chatId) => rows.find((row) => row.id === chatId),
    open(chatId) {
      activeId = chatId;
      if (!running) return;
      // Saved back as well as passed on, so `input` matches what the engine was last given.
      running.input = { ...running.input, activeId };
      running.engine.update(running.input);
    },
    start() {
      if (running) return;
      life += 1;
      rows = [];
      running = begin();
    },
    kill,
    signOut() {
      // Taken before the kill, because `needed` throws once the app is off.
      const { client } = needed();
      kill();
      return client.logout();
    },
    breakStore(ms) {
      // The latest call decides, even if it ends sooner than an earlier one.
      brokenUntil = Date.now() + ms;
    },
  };
  return device;
}
