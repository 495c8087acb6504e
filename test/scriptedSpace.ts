/** One device and a scripted server with one space, for tests of the space's controller. */
import type { ServerMessage, SpaceType } from '#/model/records';
import type { SpaceSession } from '#/net/types';
import { createSpaceController } from '#/spaces/core/sync/spaceController';
import { createSpaceOutbox } from '#/spaces/core/sync/spaceStorage';
import type { SpaceOptions } from '#/spaces/core/sync/types';
import { memoryMeta } from './memoryMeta';
import type { Written } from './spaceSeed';

/** Each request first takes the next of `upcoming`: an error to fail with, or a step to run. */
export function scriptedSpace<T extends SpaceType>(type: T, written: readonly Written[] = []) {
  const log: ServerMessage[] = [];
  const upcoming: (Error | (() => void) | undefined)[] = [];
  const reads: number[] = [];
  const account = new AbortController();

  function append(body: string, id = `m${log.length}`, senderId = 'ani') {
    const createdAt = new Date().toISOString();
    const seq = log.length + 1;
    log.push({ id, conversationId: 's1', senderId, kind: 'op', body, createdAt, seq });
    return log.at(-1)!;
  }
  /** Operations of "budi" unless they name somebody else. */
  const write = (...ops: Written[]) => {
    for (const { op, by = 'budi' } of ops) append(JSON.stringify(op), undefined, by);
  };
  function takeUpcoming() {
    const next = upcoming.shift();
    if (next instanceof Error) throw next;
    next?.();
  }
  const transport: SpaceSession = {
    signal: account.signal,
    async spaceEntries(_space, after = 0, limit = 100) {
      takeUpcoming();
      reads.push(after);
      return log.slice(after, after + limit);
    },
    async sendEntry(_space, id, body) {
      takeUpcoming();
      return log.find((message) => message.id === id) ?? append(body, id);
    },
  };
  write(...written);
  const cache = memoryMeta();
  const options = {
    chatId: 's1',
    type,
    meId: 'ani',
    transport,
    cache,
    outbox: createSpaceOutbox(cache),
  } as const;
  const open = (more: Partial<SpaceOptions<T>> = {}) =>
    createSpaceController<T>({ ...options, ...more });
  return { log, upcoming, reads, account, options, open, append, write };
}
