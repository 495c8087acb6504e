/**
 * Back button handlers that screens register with the shell, which asks them in one fixed order. A
 * handler returns whether it used the press.
 */
import { useEffect, useRef } from 'react';

export interface BackHolder {
  current: (() => boolean) | null;
}

/** The open conversation or space. */
export const chatBack: BackHolder = { current: null };
/** The open settings page. */
export const settingsBack: BackHolder = { current: null };
/** The chat list's search. */
export const inboxBack: BackHolder = { current: null };

/** Registers the caller's newest handler for as long as it is mounted. */
export function useBackHolder(holder: BackHolder, handler: () => boolean): void {
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => {
    const own = () => latest.current();
    holder.current = own;
    return () => {
      if (holder.current === own) holder.current = null;
    };
  }, [holder]);
}
