/**
 * The state machine of a call. Everybody who rings, or whose media is not known to be connected,
 * has a time-out, so a call also ends when its apps just disappear.
 */
import type { CallRecord, CallStatus } from '../../src/net/records';
import { notify } from '../core/events';
import { serverId } from '../core/ids';
import { refuse } from '../core/refusal';
import type { Call } from '../core/routes';
import type { State } from '../types';
import { writeCallLogs } from './callLog';
import type { Participant, ServerCall } from './types';

const keepFinishedMs = 24 * 60 * 60 * 1000;

export const isLive = (call: ServerCall) => call.status === 'ringing' || call.status === 'accepted';

const inState = (call: ServerCall, wanted: Participant['state']) =>
  [...call.participants.values()].filter((person) => person.state === wanted);

/** The call that the user is in or is being rung for. */
export function activeCallOf(state: State, userId: string): ServerCall | undefined {
  return [...state.calls.byId.values()].find((call) => {
    const own = call.participants.get(userId)?.state;
    return isLive(call) && (own === 'accepted' || own === 'invited');
  });
}

/** The call in the request's path. Strangers can't tell it from one that doesn't exist. */
export function callOf({ state, me, ids }: Call): { call: ServerCall; person: Participant } {
  const call = state.calls.byId.get(ids.call ?? '');
  const person = call?.participants.get(me.id);
  return call && person ? { call, person } : refuse('not_found');
}

/** The same, for requests that only somebody who is in the running call may make. */
export function joinedCallOf(request: Call): ReturnType<typeof callOf> {
  const { call, person } = callOf(request);
  if (!isLive(call)) refuse('conflict', { message: 'the call is over' });
  if (call.status !== 'accepted' || person.state !== 'accepted') refuse('not_accepted');
  return { call, person };
}

export function callView(call: ServerCall, userId: string): CallRecord {
  const { id, status, endReason, version, group, mode, conversationId, transport } = call;
  const everybody = [...call.participants.values()];
  return {
    ...{ id, status, endReason, version, group, mode, conversationId, transport },
    // A caller who left a group call and is rung again must hear it ring.
    role: userId === call.callerId && !call.participants.get(userId)?.rings ? 'caller' : 'callee',
    peerId: group ? undefined : everybody.find((person) => person.id !== userId)?.id,
    delivered: call.delivered,
    participants: everybody.map(({ id, state, identity }) => ({ id, state, identity })),
  };
}

export function callChanged(state: State, call: ServerCall): void {
  call.version += 1;
  notify(state, call.participants.keys(), { name: 'sync' });
}

export function addParticipant(call: ServerCall, id: string, state: Participant['state']) {
  const person: Participant = { id, state, identity: serverId('p'), rings: 0, hadMedia: false };
  call.participants.set(id, person);
  return person;
}

function setTimeoutOf(state: State, person: Participant, seconds: number, run: () => void): void {
  person.cancelTimeout?.();
  person.cancelTimeout = state.clock.at(state.clock.now() + seconds * 1000, run);
}

export function ring(state: State, call: ServerCall, person: Participant): void {
  person.state = 'invited';
  person.rings += 1;
  setTimeoutOf(state, person, state.limits.callRingSeconds, () =>
    dropOut(state, call, person, 'missed'),
  );
}

/** The person is dropped from the call unless their media shows up within the time. */
export function expectMedia(
  state: State,
  call: ServerCall,
  person: Participant,
  seconds = state.limits.callConnectSeconds,
): void {
  setTimeoutOf(state, person, seconds, () => dropOut(state, call, person, 'left', 'media_timeout'));
}

export function accept(state: State, call: ServerCall, person: Participant): void {
  const joining = call.status === 'ringing' ? [...inState(call, 'accepted'), person] : [person];
  for (const one of joining) {
    one.state = 'accepted';
    one.joinedAt ??= state.clock.now();
    expectMedia(state, call, one);
  }
  call.status = 'accepted';
  call.delivered = true;
  callChanged(state, call);
}

export function moveToRoom(state: State, call: ServerCall): void {
  if (call.transport === 'sfu') return;
  call.transport = 'sfu';
  for (const person of inState(call, 'accepted')) expectMedia(state, call, person);
}

function release(state: State, call: ServerCall, person: Participant, as: Participant['state']) {
  if (person.state === 'accepted') person.leftAt = state.clock.now();
  person.state = as;
  person.cancelTimeout?.();
  call.room.seats.get(person.identity)?.close('ended');
}

/** One person declines, misses or leaves. The call ends when nobody is left to talk to. */
export function dropOut(
  state: State,
  call: ServerCall,
  person: Participant,
  as: 'declined' | 'missed' | 'left',
  endReason?: string,
): void {
  release(state, call, person, as);
  const joined = inState(call, 'accepted').length;
  const ringing = inState(call, 'invited').length;
  if (joined > 1 || (joined === 1 && ringing > 0)) callChanged(state, call);
  else if (call.status === 'accepted') finish(state, call, 'ended', endReason);
  else if (joined === 0) finish(state, call, 'cancelled');
  else finish(state, call, inState(call, 'missed').length > 0 ? 'missed' : 'declined');
}

export function finish(state: State, call: ServerCall, status: CallStatus, endReason?: string) {
  Object.assign(call, { status, endReason, endedAt: state.clock.now(), signals: [] });
  for (const person of inState(call, 'invited')) release(state, call, person, 'missed');
  for (const person of inState(call, 'accepted')) release(state, call, person, 'left');
  callChanged(state, call);
  writeCallLogs(state, call);
  state.clock.at(state.clock.now() + keepFinishedMs, () => state.calls.byId.delete(call.id));
}
