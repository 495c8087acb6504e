/** How screens and features reach the running account, and keep state of their own in it. */
import { createContext, useContext, useEffect, useSyncExternalStore } from 'react';
import type { ChatId } from '#/base/ids';
import { type Store, useStorePart } from '#/base/store';
import type { LiveChats } from '#/engine/liveChats.types';
import type { Account } from './account';

const AccountContext = createContext<Account | null>(null);
export const AccountProvider = AccountContext.Provider;
export const useAccount = (): Account => useContext(AccountContext)!;

/** The engine's flags and operations. Renders the caller again when a flag changes. */
export function useLiveChats(): LiveChats {
  const { engine } = useAccount();
  return useSyncExternalStore(engine.subscribe, engine.snapshot, engine.snapshot);
}

/** The connection notice for a list. Undefined while all is well, and in the demo. */
export function useSyncState(): 'first' | 'offline' | undefined {
  const { live, offline } = useLiveChats();
  if (!useAccount().userId) return undefined;
  return offline ? 'offline' : live ? undefined : 'first';
}

export interface AccountState<State> {
  of(account: Account): State;
  use(): State;
}

/**
 * State that belongs to one account. It is made on first use, and the next account gets its own,
 * so it never needs a reset. Timers and subscriptions that `make` starts go to `account.onEnd`.
 */
export function accountState<State>(make: (account: Account) => State): AccountState<State> {
  const states = new WeakMap<Account, State>();
  function of(account: Account) {
    if (!states.has(account)) states.set(account, make(account));
    return states.get(account)!;
  }
  return { of, use: () => of(useAccount()) };
}

/** Empties the store of a sheet about one chat as soon as the user is no longer in that chat. */
export function useCloseWithChat<V>(store: Store<V | undefined>, chatId: ChatId | undefined): void {
  const hasLeft = useStorePart(
    useAccount().chats,
    (rows) => !!chatId && !rows.some(({ id, removed }) => id === chatId && !removed),
  );
  useEffect(() => {
    if (hasLeft) store.set(undefined);
  }, [hasLeft, store]);
}
