/** The empty server: one state in memory with its clock and its limits. */

import type { State } from '../types';
import { type Clock, createClock } from './clock';
import { type Limits, serviceLimits } from './limits';

export interface StateOptions {
  clock?: Clock;
  limits?: Partial<Limits>;
  /** The code that is accepted for every sign-in. */
  code?: string;
}

export function createState(options: StateOptions = {}): State {
  return {
    clock: options.clock ?? createClock(),
    limits: { ...serviceLimits, ...options.limits },
    code: options.code ?? '123456',
    accounts: new Map(),
    sessions: new Map(),
    accessTokens: new Map(),
    codes: new Map(),
    twoStepTickets: new Map(),
    chats: new Map(),
    messages: new Map(),
    media: new Map(),
    pictures: new Map(),
    scheduled: new Map(),
    invites: new Map(),
    announcements: [],
    reports: [],
    calls: { byId: new Map(), logs: new Map() },
    history: { transfers: new Map(), shares: new Map() },
    integrations: { incoming: new Map(), bots: new Map(), outgoing: new Map() },
    streams: new Set(),
  };
}

/** Empties a running server in place, so that existing references to the state stay valid. */
export function resetState(state: State): void {
  for (const stream of [...state.streams]) stream.drop();
  state.clock.reset();
  Object.assign(state, createState({ clock: state.clock, code: state.code }));
}
