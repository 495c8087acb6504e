/**
 * What the connection bar says. "Connected again" shows only to someone who saw the connection
 * missing, and never across a change of account.
 */
import { useEffect, useState } from 'react';
import { createStore, useStore } from '#/base/store';

/**
 * `unknown` empties the bar without counting as a return of the connection.
 */
export type ConnectionStatus = 'offline' | 'online' | 'unknown';
export type ConnectionNotice = 'offline' | 'connecting' | 'restored' | null;

const RESTORED_MS = 2000;
const CONNECTING_MS = 8000;

export function createConnectionNotice(firstStatus: ConnectionStatus, firstOwner: unknown) {
  let [status, owner] = [firstStatus, firstOwner];
  // Survives `unknown`, so offline, unknown, online still ends in `restored`. Showing `restored`
  // or changing the owner resets it.
  let seenOffline = status === 'offline';
  const notice = createStore<ConnectionNotice>(seenOffline ? 'offline' : null);
  let timer: ReturnType<typeof setTimeout> | undefined;

  // Shows `next` and, if a delay is given, `then` after it. All notices share one timer, and each
  // call cancels the pending one first; otherwise an old follow-up could overwrite a newer notice.
  function show(next: ConnectionNotice, thenAfterMs?: number, then: ConnectionNotice = null) {
    clearTimeout(timer);
    if (thenAfterMs !== undefined) timer = setTimeout(() => show(then), thenAfterMs);
    notice.set(next);
  }

  return {
    notice,
    update(nextStatus: ConnectionStatus, nextOwner: unknown) {
      const sameOwner = nextOwner === owner;
      // Without this, a repeated `unknown` would wipe out a `connecting` that is still running.
      if (nextStatus === status && sameOwner) return;
      [status, owner] = [nextStatus, nextOwner];
      if (!sameOwner) {
        // A new owner starts afresh: `show` also cancels whatever timer the previous owner left.
        seenOffline = status === 'offline';
        show(seenOffline ? 'offline' : null);
      } else if (status === 'offline') {
        // Set even while `connecting` stays on screen, so a successful attempt can end in
        // `restored`.
        seenOffline = true;
        // "Connecting" stays until its own timeout.
        if (notice.get() !== 'connecting') show('offline');
      } else if (status === 'unknown') {
        show(null);
      } else if (seenOffline) {
        // Cleared so that a later unknown, online without an offline between them stays silent.
        seenOffline = false;
        show('restored', RESTORED_MS);
      }
    },
    connecting: () => show('connecting', CONNECTING_MS, 'offline'),
    stop: () => clearTimeout(timer),
  };
}

export function useConnectionState(
  status: ConnectionStatus,
  reconnect: () => void,
  owner: unknown,
): { state: ConnectionNotice; retry(): void } {
  // Created once per mount from the first values. The effect below passes on later ones; its first
  // run brings the same values and returns early.
  const [holder] = useState(() => createConnectionNotice(status, owner));
  const state = useStore(holder.notice);
  useEffect(() => holder.update(status, owner), [holder, status, owner]);
  // Returns `stop` as the cleanup, so no timer fires after unmounting.
  useEffect(() => holder.stop, [holder]);
  return {
    state,
    // The notice changes before `reconnect` runs, so a status that the attempt brings is applied
    // on top of `connecting`.
    retry() {
      holder.connecting();
      reconnect();
    },
  };
}
