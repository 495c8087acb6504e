/**
 * Who is signed in, held in memory and in the secure store. When the account changes, the old
 * account's signal aborts, and work started for it can no longer write or notify.
 */
import { abortError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { createListeners } from '#/base/listeners';
import { createSerial } from '#/base/serial';
import { accountEnded } from '#/net/http/requestScope';
import { within } from '#/net/http/within';
import type { AccountSession, AccountUser } from '#/net/types';
import { parseSession, type RefreshHold, type StoredSession } from './tokens';

export interface SessionStore {
  /** Null when signed out; fails when the store does not answer. */
  get(): Promise<string | null>;
  /** `isFresh`: the user has just signed in. */
  set(text: string, isFresh: boolean): Promise<void>;
  clear(): Promise<void>;
}

export function createSessionState(store: SessionStore) {
  /** Undefined: not read yet. */
  let cached: StoredSession | null | undefined;
  /** The latest change has not been saved yet, so the store is older than `cached`. */
  let isUnsaved = false;
  let isUnread = false;
  let identity: string | null | undefined;
  let generation = 0;
  let account = new AbortController();
  let writes = 0;
  const inTurn = createSerial();
  const ended = createListeners();
  const changed = createListeners<[user: AccountUser | null]>();

  function identify(userId: UserId | null, isForced = false) {
    const isChange = isForced || (identity !== undefined && identity !== userId);
    identity = userId;
    if (!isChange) return;
    generation += 1;
    const previous = account;
    account = new AbortController();
    previous.abort(accountEnded());
    ended.notify();
  }

  function check(owner: AbortSignal) {
    if (owner !== account.signal || owner.aborted) throw accountEnded();
  }

  /**
   * A write that fails or hangs doesn't hold up the caller, because every request may be waiting for
   * the token. The in-memory session is used until the next write.
   */
  async function write(isFresh = false) {
    const owner = account.signal;
    const session = cached;
    writes += 1;
    const mine = writes;
    isUnsaved = true;
    const save = async () => {
      check(owner);
      if (session) await store.set(JSON.stringify(session), isFresh);
      else await store.clear();
      if (mine === writes) isUnsaved = false;
    };
    await within(() => inTurn(save));
  }

  /** The in-memory session stays valid until the store has answered. */
  async function read(): Promise<StoredSession | null> {
    const known = cached;
    const begunIn = generation;
    let text: string | null;
    try {
      text = await store.get();
    } catch {
      isUnread = true;
      return cached ?? null;
    }
    isUnread = false;
    // A sign-in or a write happened meanwhile, so the value that was read is stale.
    if (generation !== begunIn || cached !== known) return cached ?? null;
    cached = parseSession(text);
    identify(cached?.user.id ?? null);
    return cached;
  }

  const load = async () => (cached === undefined ? read() : cached);

  return {
    check,
    load,
    /** Reads the store again: another part of the app may have renewed the tokens. */
    reload: () => (isUnsaved ? load() : read()),
    async save(session: StoredSession, isFresh: boolean): Promise<StoredSession> {
      cached = session;
      identify(session.user.id, isFresh);
      const owner = account.signal;
      await write(isFresh);
      check(owner);
      changed.notify(session.user);
      return session;
    },
    async drop() {
      cached = null;
      identify(null, true);
      const owner = account.signal;
      await write();
      if (owner === account.signal) changed.notify(null);
    },
    /** Does nothing if the tokens were replaced meanwhile. */
    async holdRefresh(refreshToken: string, refreshRetry: RefreshHold) {
      if (cached?.refreshToken !== refreshToken) return;
      cached = { ...cached, refreshRetry };
      await write();
    },
    /** `update` gets the stored user and gives the whole new one. */
    async updateUser(
      owner: AbortSignal,
      update: (user: AccountUser | undefined) => AccountUser,
      isQuiet = false,
    ): Promise<AccountUser> {
      check(owner);
      await load();
      check(owner);
      // Use the current session, because the tokens may have been refreshed since `load` resolved.
      const session = cached;
      const user = update(session?.user);
      if (!session) return user;
      if (session.user.id !== user.id) throw abortError('account mismatch');
      cached = { ...session, user };
      await write();
      check(owner);
      if (!isQuiet) changed.notify(user);
      return user;
    },
    session: (): AccountSession => ({ signal: account.signal, userId: identity }),
    generation: () => generation,
    isUnread: () => isUnread,
    onEnd: ended.subscribe,
    onChange: changed.subscribe,
  };
}

export type SessionState = ReturnType<typeof createSessionState>;
