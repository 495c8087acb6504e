/**
 * A device that shows one notes space: the real chat client, outbox and controller, without a
 * screen. It can be killed at any moment and started again from what it had stored.
 */
import { abortError, NetworkError } from '#/base/errors';
import { sleep } from '#/base/retry';
import type { SpaceSession } from '#/net/types';
import type { SpaceOp } from '#/spaces/core/ops/opFormat';
import { createSpaceController, refreshInBackground } from '#/spaces/core/sync/spaceController';
import { sendOpToSpace } from '#/spaces/core/sync/spaceJobs';
import { createSpaceOutbox } from '#/spaces/core/sync/spaceStorage';
import type { SpaceOptions } from '#/spaces/core/sync/types';
import type { LocalStore } from '#/store/types';
import { headlessClient } from '#test/headlessClient';
import { memoryMeta } from '#test/memoryMeta';
import { elapsedMs } from './clock';
import { faultyStore } from './faultyStore';
import { ADDRESS } from './world';

export type SpaceDevice = Awaited<ReturnType<typeof createSpaceDevice>>;

const GIVE_UP_MS = 3000;

function openScreen(options: SpaceOptions<'notes'>) {
  const space = createSpaceController({ ...options, autoRetry: true });
  const close = space.start();
  refreshInBackground(space.refresh);
  return { space, close };
}

export async function createSpaceDevice(phone: string) {
  const client = headlessClient(ADDRESS);
  const { id: meId } = await client.signIn(phone);
  const session = client.chat.spaceSession(meId);
  const stored = memoryMeta();
  let fullUntil = 0;
  let chatId = '';
  let app: ReturnType<typeof begin> | undefined;

  const transport: SpaceSession = {
    signal: session.signal,
    spaceEntries: session.spaceEntries,
    async sendEntry(space, id, body, signal) {
      const lateMs = device.latePostMs();
      if (!lateMs) return session.sendEntry(space, id, body, signal);
      // Nothing stops it any more. It may also get lost for good.
      setTimeout(() => session.sendEntry(space, id, body).catch(() => {}), lateMs);
      await sleep(Math.min(lateMs, GIVE_UP_MS), signal);
      throw new NetworkError();
    },
  };

  function begin() {
    const end = new AbortController();
    const cache = faultyStore(stored as unknown as LocalStore, {
      killed: end.signal,
      isBroken: () => false,
      isFull: () => elapsedMs() < fullUntil,
      writeMs: () => device.writeMs,
      onWritten() {},
    });
    const outbox = createSpaceOutbox(cache);
    const { signal } = end;
    const options = { chatId, type: 'notes', meId, transport, cache, outbox, signal } as const;
    return { end, options, outbox, screen: openScreen(options) };
  }

  const device = {
    meId,
    /** How long each write of the store takes. */
    writeMs: 0,
    /** How long after its start a post reaches the server, if the app gives it up before. */
    latePostMs: () => 0,
    /** The controller of the space's screen, while the app is running. */
    get space() {
      return app?.screen.space;
    },
    /** The ids of the operations that the running app has in its outbox. */
    unsentIds: () => app?.outbox.entries().map(({ id }) => id) ?? [],
    /** What the store has of them. */
    storedOutbox: () => (stored.json('space-outbox') ?? []) as { id: string; text: string }[],
    start(id = chatId) {
      chatId = id;
      app ??= begin();
    },
    kill() {
      app?.end.abort(abortError('the app was killed'));
      app = undefined;
    },
    /** The user leaves the space and opens it again. */
    reopen() {
      if (!app) return;
      app.screen.close();
      app.screen = openScreen(app.options);
    },
    /** Sends an operation through a second controller, which also sends what waits. */
    runJob: async (op: SpaceOp) => app && sendOpToSpace(app.options, op),
    fillStore(ms: number) {
      fullUntil = elapsedMs() + ms;
    },
  };
  return device;
}
