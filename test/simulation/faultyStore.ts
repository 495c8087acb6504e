/** Wraps a store so that a test can make it fail, and can act right after one of its writes. */
import { abortError } from '#/base/errors';
import { sleep } from '#/base/retry';
import { createSerial } from '#/base/serial';
import type { LocalStore } from '#/store/types';
import { tracked } from './clock';

const WRITES = /^(put|set|del|write|remove|prune|clear)/;

interface StoreFaults {
  /** Fires when the app is killed. From then on every call fails, so a dead app writes nothing. */
  killed: AbortSignal;
  isBroken(): boolean;
  /** Nothing can be written. */
  isFull(): boolean;
  /** How long each write takes. The store does one at a time. */
  writeMs(): number;
  /** Runs after a write is complete and before its caller continues. */
  onWritten(): void;
}

export function faultyStore(store: LocalStore, faults: StoreFaults): LocalStore {
  const inTurn = createSerial();
  function check() {
    if (faults.killed.aborted) throw abortError('the app was killed');
  }
  async function call(name: string, start: () => Promise<unknown>) {
    const isWrite = WRITES.test(name);
    const writeMs = isWrite ? faults.writeMs() : 0;
    if (writeMs > 0) await inTurn(() => sleep(writeMs, faults.killed));
    check();
    if (faults.isBroken()) throw new Error('disk I/O error');
    if (isWrite && faults.isFull()) throw new Error('database or disk is full');
    const result = await tracked('store', start());
    check();
    if (isWrite) faults.onWritten();
    check();
    return result;
  }
  const wrap = (target: object): object =>
    new Proxy(target, {
      get(of, name) {
        const member = Reflect.get(of, name);
        if (typeof member === 'object' && member) return wrap(member);
        if (typeof member !== 'function') return member;
        return (...args: unknown[]) => call(String(name), () => member.apply(of, args));
      },
    });
  return wrap(store) as LocalStore;
}
