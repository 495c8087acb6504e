/**
 * Binds work to the account, the store and the queues that it began with. Once any of them
 * changed, the next check throws an abort error and the work ends without a trace.
 */
import { abortError } from '#/base/errors';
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
    if (!me || engine.input.meId !== me) throw abortError('send cancelled');
    api.check();
  };
  return { api, signal: api.signal, check, valid: () => passes(check) };
}

export interface WorkKeeper {
  capture(): AccountWork | undefined;
  /** Ends all work of the account. */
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
