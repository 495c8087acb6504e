/**
 * Binds asynchronous work to the account, store and queues it started with. If any of them changes,
 * the next check throws an abort error, so the work has no further effect.
 */
import { abortError } from '#/base/errors';
import type { ChatApi } from '#/net/types';
import type { AccountWork, SendOwner } from './queues.types';
import type { Engine } from './types';

function passes(check: () => void): boolean {
  try {
    check();
    return true;
  } catch {
    return false;
  }
}

export function makeSendOwner(engine: Engine): SendOwner {
  const me = engine.input.meId;
  const api = engine.input.api.sendSession(me);
  const check = () => {
    if (!me || !engine.input.enabled || engine.input.meId !== me)
      throw abortError('send cancelled');
    api.check();
  };
  return { api, signal: api.signal, check, valid: () => passes(check) };
}

/** The chat client is shared between accounts, so a stopped engine must not use it any more. */
export function activeApi({ input }: Engine): ChatApi {
  if (!input.enabled || !input.meId) throw abortError('the engine has stopped');
  return input.api;
}

/** Sends one request and then starts a pass, which shows the result. */
export async function requestThenPass<T>(
  engine: Engine,
  request: (api: ChatApi) => Promise<T>,
): Promise<T> {
  const answer = await request(activeApi(engine));
  engine.kickPass();
  return answer;
}

export interface WorkKeeper {
  capture(): AccountWork | undefined;
  /** Cancels all work that was started for the current account. */
  stop(): void;
}

export function createWorkKeeper(engine: Engine): WorkKeeper {
  let current: { account: AbortSignal; controller: AbortController } | undefined;

  function stop() {
    current?.controller.abort();
    current = undefined;
  }

  function signalFor(account: AbortSignal): AbortSignal {
    if (current?.account !== account || current.controller.signal.aborted) {
      stop();
      const controller = new AbortController();
      account.addEventListener('abort', () => controller.abort(), { once: true });
      current = { account, controller };
    }
    return current.controller.signal;
  }

  return {
    stop,
    capture() {
      const { enabled, meId: me, local: store, e2ee: enc } = engine.input;
      if (!enabled || !me) return undefined;
      const owner = engine.sendOwner();
      if (!owner.valid()) return undefined;
      const signal = signalFor(owner.signal);
      const { reactions: box, outbox, reads, schedule } = engine.queues;
      const check = () => {
        owner.check();
        const isSame = engine.input.local === store && engine.queues.reactions === box;
        if (signal.aborted || !isSame) throw abortError('account workflow cancelled');
      };
      const { api } = owner;
      const account = owner.signal;
      const valid = () => passes(check);
      return { api, account, signal, check, valid, me, store, box, outbox, reads, schedule, enc };
    },
  };
}
