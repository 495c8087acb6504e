/**
 * Back button handlers that screens register with the shell, which asks them in one fixed order. A
 * handler returns whether it used the press.
 */
import { useEffect, useRef } from 'react';

export interface Holder<Handler> {
  current: Handler | null;
}

export type BackHolder = Holder<() => boolean>;

/** The open conversation or space. */
export const chatBack: BackHolder = { current: null };
/** The open settings page. */
export const settingsBack: BackHolder = { current: null };
/** The chat list's search. */
export const inboxBack: BackHolder = { current: null };

/**
 * The open conversation's unsaved work: an edit, a recording. Whoever opens something else in its
 * place calls this first; `leave` runs at once, or after the user has agreed to discard the work.
 */
export const chatLeaving: Holder<(leave: () => void) => void> = { current: null };

/** Registers the caller's newest handler for as long as it is mounted. */
export function useHolder<Args extends unknown[], Result>(
  holder: Holder<(...args: Args) => Result>,
  handler: (...args: Args) => Result,
): void {
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => {
    const own = (...args: Args) => latest.current(...args);
    holder.current = own;
    return () => {
      if (holder.current === own) holder.current = null;
    };
  }, [holder]);
}
