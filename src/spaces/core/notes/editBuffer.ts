/**
 * Collects typed changes for each key and sends them together: after a pause, and at the latest
 * `maxWait` after the first change. `send` handles its own failures, because no copy is kept.
 */
import { createTicker, type Timers } from '#/net/stream/syncLoop';

export interface EditBufferOptions<Fields> {
  send(key: string, fields: Partial<Fields>): void;
  /** The pause in milliseconds. */
  delay: number;
  maxWait?: number;
  now?(): number;
  timers?: Timers;
  /** Called after each change of what is pending. */
  onChange?(): void;
}

export interface EditBuffer<Fields = Record<string, unknown>> {
  set<Name extends keyof Fields>(key: string, field: Name, value: Fields[Name]): void;
  /** Sends one key's changes, or all. */
  flush(key?: string): void;
  dirty(): boolean;
  waiting(key: string): Partial<Fields> | undefined;
  /** Drops one key's changes, or all. */
  discard(key?: string): void;
}

export function createEditBuffer<Fields = Record<string, unknown>>(
  options: EditBufferOptions<Fields>,
): EditBuffer<Fields> {
  const { send, delay, maxWait = 6 * delay, now = Date.now, onChange } = options;
  const pending = new Map<string, Partial<Fields>>();
  const timer = createTicker(() => flush(), options.timers);
  let burstStart = 0;

  function take(onlyKey?: string) {
    const taken = [...pending].filter(([key]) => onlyKey === undefined || key === onlyKey);
    for (const [key] of taken) pending.delete(key);
    if (pending.size === 0) timer.cancel();
    return taken;
  }

  function flush(onlyKey?: string) {
    if (onlyKey !== undefined && !pending.has(onlyKey)) return;
    for (const [key, fields] of take(onlyKey)) send(key, fields);
    onChange?.();
  }

  return {
    set(key, field, value) {
      if (pending.size === 0) burstStart = now();
      pending.set(key, { ...pending.get(key), [field]: value } as Partial<Fields>);
      timer.arm(Math.min(delay, burstStart + maxWait - now()));
      onChange?.();
    },
    flush,
    dirty: () => pending.size > 0,
    waiting: (key) => pending.get(key),
    discard(key) {
      take(key);
      onChange?.();
    },
  };
}
