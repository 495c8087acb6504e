import { useRef, useSyncExternalStore } from 'react';
import type { Store } from '#/base/store';
import { usePaneShown } from './TabPane';

/** Like `useStore`, but doesn't render again while the caller's tab pane is hidden. */
export function useStoreInPane<V>(store: Store<V>): V {
  const isShown = usePaneShown();
  const seen = useRef(store.get());
  const newest = () => {
    if (isShown) seen.current = store.get();
    return seen.current;
  };
  return useSyncExternalStore(store.subscribe, newest, newest);
}
