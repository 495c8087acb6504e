/** What the parts of a running call share, and how each ties its work to a condition. */
import { type Off, offAll } from '#/base/listeners';
import { type Store, whileKey } from '#/base/store';
import type { CallSession } from '#/calls/session/callSession';
import type { MediaTransport } from '#/calls/types';
import type { CallEnd } from './callEnd';
import type { CallView, OwnState } from './callView';

/** How a call reaches the app around it. */
export interface CallHost {
  close(): void;
  restore(): void;
}

export interface CallContext {
  /** Updated once after each batch of changes, so work that it starts never interrupts other work. */
  view: Store<CallView>;
  /** The view as of this moment. */
  now(): CallView;
  update(change: Partial<OwnState>): void;
  /** Ends the call on this device, unless it has ended. */
  finish(end?: CallEnd): void;
  session: CallSession;
  transport(): MediaTransport;
  host: CallHost;
  isStopped(): boolean;
}

/** Starts the work whenever the condition arises, and stops it when the condition or the call ends. */
export function during(
  { view }: Pick<CallContext, 'view'>,
  holds: (view: CallView) => boolean,
  start: () => Off | undefined,
): Off {
  return whileKey(
    view,
    (value) => (holds(value) ? 'on' : undefined),
    () => offAll(start()),
  );
}

export function after(ms: number, run: () => void): Off {
  const timer = setTimeout(run, ms);
  return () => clearTimeout(timer);
}

export function every(ms: number, run: () => void): Off {
  const timer = setInterval(run, ms);
  return () => clearInterval(timer);
}
