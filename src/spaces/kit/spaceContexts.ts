/** How a body and its sub-screens reach the space screen around them. */
import { createContext, useContext, useEffect, useRef } from 'react';
import type { SpaceHost, SpaceMenuItem, SpaceShell } from './types';

export const SpaceHostContext = createContext<SpaceHost | undefined>(undefined);
export const SpaceShellContext = createContext<SpaceShell | undefined>(undefined);

/** Undefined outside a space screen. */
export const useSpaceHost = () => useContext(SpaceHostContext);

/** Offers back presses to the caller's newest handler, which returns whether it used the press. */
export function useSpaceBack(handler: () => boolean, enabled = true): void {
  const shell = useContext(SpaceShellContext);
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => (enabled ? shell?.onBack(() => latest.current()) : undefined), [shell, enabled]);
}

/** Adds entries to the header menu. The caller may pass a new list on every render. */
export function useSpaceMenu(items: readonly SpaceMenuItem[]): void {
  const shell = useContext(SpaceShellContext);
  const latest = useRef(items);
  latest.current = items;
  const look = JSON.stringify(items.map(({ id, label, icon }) => [id, label, icon]));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `look` stands for the items
  useEffect(() => {
    const press = (id: string) => latest.current.find((item) => item.id === id)?.onPress();
    shell?.setMenu(latest.current.map((item) => ({ ...item, onPress: () => press(item.id) })));
    return () => shell?.setMenu(undefined);
  }, [shell, look]);
}
