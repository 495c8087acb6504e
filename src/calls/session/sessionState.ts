/** What this device knows of one call: its newest record, and whether and how the call has ended. */
import { createStore } from '#/base/store';
import { ownState } from '#/calls/rules/callKinds';
import type { CallRequest } from '#/calls/types';
import { t } from '#/i18n/t';
import type { CallRecord, CallStatus } from '#/net/records';
import { endReason, isLiveStatus } from './endTexts';

export interface SessionState {
  /** "pending": the start has not answered yet. "demo": no server stands behind the call. */
  mode: 'demo' | 'pending' | 'server';
  callId?: string;
  status?: CallStatus;
  /** The newest record. */
  view?: CallRecord;
  /** Once set, the call is over for this device. */
  endedReason?: string;
  /** Whether calling again makes sense. */
  retry: boolean;
  /** This device placed, resumed or accepted the call. */
  mine: boolean;
  isAccepting: boolean;
}

export const isAcceptedHere = ({ mode, status, mine }: SessionState): boolean =>
  mode === 'server' && status === 'accepted' && mine;

function firstState({ callId, resume, dir }: CallRequest): SessionState {
  const common = { retry: true, mine: dir === 'out' || resume === true, isAccepting: false };
  if (callId) return { ...common, mode: 'server', callId, status: resume ? 'accepted' : 'ringing' };
  return { ...common, mode: dir === 'out' ? 'pending' : 'demo' };
}

/** The end text for a call that goes on without this device. */
function bypassedText(state: SessionState, call: CallRequest, meId?: string): string | undefined {
  // A read can see the call accepted before this device's own accept has answered.
  if (state.mode !== 'server' || state.status !== 'accepted' || state.mine || state.isAccepting) {
    return undefined;
  }
  const own = ownState(state.view, meId);
  const isGroup = state.view?.group ?? call.mode === 'group';
  if (!isGroup || own === 'accepted') return t('shared.call.answeredElsewhere');
  if (own === 'declined') return t('shared.call.declined');
  return own === 'missed' ? t('shared.call.missedIncoming') : undefined;
}

export function createSessionState(call: CallRequest, meId?: string) {
  const state = createStore(firstState(call));
  let newest: { id: string; version: number } | undefined;

  function update(part: Partial<SessionState>): void {
    const next = { ...state.get(), ...part };
    state.set({ ...next, endedReason: next.endedReason ?? bypassedText(next, call, meId) });
  }

  /** Answers can overtake each other, so a record older than the newest one is dropped. */
  function adopt(view: CallRecord, also?: Partial<SessionState>): void {
    const { id, version, status } = view;
    if (version !== undefined && newest?.id === id && newest.version > version) {
      if (also) update(also);
      return;
    }
    if (version !== undefined) newest = { id, version };
    const isIncoming = call.dir !== 'out';
    const end = !isLiveStatus(status) && {
      endedReason: endReason(status, isIncoming, view.endReason),
    };
    update({ ...also, view, status, ...end });
  }

  return { state, update, adopt };
}
