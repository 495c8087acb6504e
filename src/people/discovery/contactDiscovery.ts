/**
 * Asks the server which numbers of the address book have an account, and keeps the answer in the
 * account's local store. It belongs to one account and sends nothing after that account has ended.
 */

import { useMemo } from 'react';
import { abortError, isAbortError } from '#/base/errors';
import { parseJson } from '#/base/json';
import { createStore, patch, useStore } from '#/base/store';
import { refusalOf } from '#/model/chats/refusals';
import type { FoundUser } from '#/net/records';
import type { PeopleApi } from '#/net/types';
import type { AddressBook } from '#/platform/addressBook.types';
import type { MetaStore } from './knownContacts';
import { readPhoneNumbers } from './phoneContacts';

export interface ContactMatch {
  /** Sorted by name. */
  users: FoundUser[];
  /** Milliseconds since the epoch. */
  at: number;
}

export interface SyncOutcome {
  /** "stopped": the account ended or the results were deleted meanwhile. Nothing is to be shown. */
  result: 'ok' | 'limit' | 'failed' | 'denied' | 'stopped';
  count: number;
}

export interface ContactDiscovery {
  matched?: ContactMatch;
  busy: boolean;
  sync(): Promise<SyncOutcome>;
  clear(): Promise<void>;
}

export interface DiscoveryOptions {
  store: MetaStore | undefined;
  book: Pick<AddressBook, 'askPermission' | 'readNumbers'> | null;
  api: Pick<PeopleApi, 'matchContacts'>;
  /** Aborted when the account ends. */
  signal: AbortSignal;
}

const KEY = 'contact-match';
const NUMBERS_PER_REQUEST = 1000;

export function createContactDiscovery({ store, book, api, signal }: DiscoveryOptions) {
  const state = createStore<Pick<ContactDiscovery, 'matched' | 'busy'>>({ busy: false });
  let latestTask = 0;

  /** Supersedes earlier tasks. The returned check tells whether this one still counts. */
  function beginTask() {
    const task = ++latestTask;
    return () => task === latestTask && !signal.aborted;
  }

  async function sync(): Promise<SyncOutcome> {
    if (!store || !book) return { result: 'failed', count: 0 };
    if (state.get().busy) return { result: 'stopped', count: 0 };
    const isCurrent = beginTask();
    patch(state, { busy: true });
    try {
      if (!(await book.askPermission())) {
        return { result: isCurrent() ? 'denied' : 'stopped', count: 0 };
      }
      const users = await matchNumbers(await readPhoneNumbers(book), api, isCurrent);
      const matched = { users, at: Date.now() };
      await store.setMeta(KEY, JSON.stringify(matched));
      if (!isCurrent()) throw abortError();
      patch(state, { matched });
      return { result: 'ok', count: users.length };
    } catch (error) {
      if (!isCurrent() || isAbortError(error)) return { result: 'stopped', count: 0 };
      return { result: refusalOf(error).status === 429 ? 'limit' : 'failed', count: 0 };
    } finally {
      patch(state, { busy: false });
    }
  }

  return {
    state,
    sync,
    /** Reads the stored result. */
    async load() {
      const isCurrent = beginTask();
      // An unreadable result counts as none; the user can match again.
      const text = await store?.getMeta(KEY).catch(() => null);
      if (isCurrent()) patch(state, { matched: parseMatch(text) });
    },
    async clear() {
      beginTask();
      patch(state, { matched: undefined });
      // If the deletion fails, the result shows again after a restart and can be deleted then.
      await store?.setMeta(KEY, null).catch(() => {});
    },
  };
}

export type AccountDiscovery = ReturnType<typeof createContactDiscovery>;

export function useContactDiscovery({ state, sync, clear }: AccountDiscovery): ContactDiscovery {
  const now = useStore(state);
  return useMemo(() => ({ ...now, sync, clear }), [now, sync, clear]);
}

/** The client is shared between accounts, so `isCurrent` is checked around every request. */
async function matchNumbers(
  numbers: string[],
  api: DiscoveryOptions['api'],
  isCurrent: () => boolean,
): Promise<FoundUser[]> {
  const found = new Map<string, FoundUser>();
  for (let from = 0; from < numbers.length && isCurrent(); from += NUMBERS_PER_REQUEST) {
    const { users } = await api.matchContacts(numbers.slice(from, from + NUMBERS_PER_REQUEST));
    for (const { id, name, username } of users) found.set(id, { id, name, username });
  }
  if (!isCurrent()) throw abortError();
  const { compare } = new Intl.Collator();
  return [...found.values()].sort((a, b) => compare(a.name, b.name));
}

function parseMatch(text: string | null | undefined): ContactMatch | undefined {
  const match = parseJson(text) as ContactMatch | null | undefined;
  return match && Array.isArray(match.users) ? match : undefined;
}
