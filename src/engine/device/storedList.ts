/**
 * A small list kept as JSON in one metadata entry of the store. Changes run one at a time, each on
 * a fresh read. An entry that can't be read is never overwritten.
 */
import { isSameList } from '#/base/lists';
import { perOwner } from '#/base/perOwner';
import { createKeyedSerial } from '#/base/serial';
import type { Check } from '#/crypto/types';
import type { LocalStore } from '#/store/types';

export type Meta = Pick<LocalStore, 'getMeta' | 'setMeta'>;

export interface StoredList<T> {
  /** Waits for all earlier changes. */
  list(): Promise<T[]>;
  /** Nothing is written if `next` returns the same elements in the same order. */
  change(next: (list: T[]) => T[] | Promise<T[]>, check?: Check): Promise<void>;
}

/**
 * By store, then by key, so that a new list object waits for the changes of the one it replaces.
 */
const chainOf = perOwner(createKeyedSerial);

export function createStoredList<T>(
  store: Meta,
  key: string,
  isElement: (value: unknown) => value is T,
  invalid: string,
): StoredList<T> {
  const inTurn = <R>(work: () => Promise<R>) => chainOf(store)(key, work);

  async function read(): Promise<T[]> {
    const list: unknown = JSON.parse((await store.getMeta(key)) ?? '[]');
    if (!Array.isArray(list) || !list.every(isElement)) throw new Error(invalid);
    return list;
  }

  return {
    list: () => inTurn(read),
    change: (next, check = () => {}) =>
      inTurn(async () => {
        check();
        const before = await read();
        check();
        const after = await next(before);
        check();
        if (isSameList(before, after)) return;
        await store.setMeta(key, after.length > 0 ? JSON.stringify(after) : null);
      }),
  };
}

/** Only the list itself writes its elements, so checking that they are objects is enough. */
export const isStoredEntry = <T>(value: unknown): value is T =>
  typeof value === 'object' && value !== null;
