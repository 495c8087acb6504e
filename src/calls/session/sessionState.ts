/** What this device knows of one call: its newest record, and how far its own requests got. */
import type { UserId } from '#/base/ids';
import { createStore, patch } from '#/base/store';
import { ownState } from '#/calls/rules/callKinds';
import type { CallRequest } from '#/calls/types';
import type { CallParticipant, CallRecord, CallStatus } from '#/net/records';

export interface SessionState {
  /** "pending": the start has not answered yet. "demo": no server stands behind the call. */
  mode: 'demo' | 'pending' | 'server';
  callId?: string;
  status?: CallStatus;
  /** The newest record. */
  view?: CallRecord;
  /** This user's state in that record. */
  ownState?: CallParticipant['state'];
  /** A request that failed for good, which ends the call. */
  failure?: { text: string; retry?: boolean };
  /** This device placed, resumed or accepted the call. */
  mine: boolean;
  /** The user was in the call already, perhaps on another device. */
  isResumed?: boolean;
  isAccepting: boolean;
}

export const isAcceptedHere = ({ mode, status, mine }: SessionState): boolean =>
  mode === 'server' && status === 'accepted' && mine;

function firstState({ callId, resume, dir }: CallRequest): SessionState {
  const mine = dir === 'out' || resume === true;
  const common = { mine, isResumed: resume, isAccepting: false };
  if (callId) return { ...common, mode: 'server', callId, status: resume ? 'accepted' : 'ringing' };
  return { ...common, mode: dir === 'out' ? 'pending' : 'demo' };
}

export function createSessionState(call: CallRequest, meId?: UserId) {
  const state = createStore(firstState(call));
  let newest: { id: string; version: number } | undefined;
  const update = (part: Partial<SessionState>) => patch(state, part);

  /** Answers can overtake each other, so a record older than the newest one is dropped. */
  function adopt(view: CallRecord, also?: Partial<SessionState>): void {
    const { id, version, status } = view;
    if (version !== undefined && newest?.id === id && newest.version > version) {
      if (also) update(also);
      return;
    }
    if (version !== undefined) newest = { id, version };
    update({ ...also, view, status, ownState: ownState(view, meId) });
  }

  return { state, update, adopt };
}
