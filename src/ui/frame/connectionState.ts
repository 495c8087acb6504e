/**
 * What the connection bar says. "Connected again" shows only to someone who saw the connection
 * missing, and never across a change of account.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';

export type ConnectionStatus = 'offline' | 'online' | 'unknown';
export type ConnectionNotice = 'offline' | 'connecting' | 'restored' | null;

const RESTORED_MS = 2000;
const CONNECTING_MS = 8000;

export function createConnectionNotice(firstStatus: ConnectionStatus, firstOwner: unknown) {
  let [status, owner] = [firstStatus, firstOwner];
  let seenOffline = status === 'offline';
  let notice: ConnectionNotice = seenOffline ? 'offline' : null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const { subscribe, notify } = createListeners();

  function show(next: ConnectionNotice, thenAfterMs?: number, then: ConnectionNotice = null) {
    clearTimeout(timer);
    if (thenAfterMs !== undefined) timer = setTimeout(() => show(then), thenAfterMs);
    if (next === notice) return;
    notice = next;
    notify();
  }

  return {
    subscribe,
    notice: () => notice,
    update(nextStatus: ConnectionStatus, nextOwner: unknown) {
      const sameOwner = nextOwner === owner;
      if (nextStatus === status && sameOwner) return;
      [status, owner] = [nextStatus, nextOwner];
      if (!sameOwner) {
        seenOffline = status === 'offline';
        show(seenOffline ? 'offline' : null);
      } else if (status === 'offline') {
        seenOffline = true;
        // An attempt under way ends by its own time limit.
        if (notice !== 'connecting') show('offline');
      } else if (status === 'unknown') {
        show(null);
      } else if (seenOffline) {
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
  const [holder] = useState(() => createConnectionNotice(status, owner));
  const state = useSyncExternalStore(holder.subscribe, holder.notice, holder.notice);
  useEffect(() => holder.update(status, owner), [holder, status, owner]);
  useEffect(() => holder.stop, [holder]);
  return {
    state,
    retry() {
      holder.connecting();
      reconnect();
    },
  };
}
