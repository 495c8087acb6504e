/** Placing, answering, declining and ending calls, and adding people to them. */
import { serverId } from '../core/ids';
import { oneOf, optionalText, text, texts } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Account, State } from '../types';
import { callLogRoutes } from './callLog';
import {
  accept,
  activeCallOf,
  addParticipant,
  callChanged,
  callOf,
  callView,
  dropOut,
  finish,
  isLive,
  joinedCallOf,
  moveToRoom,
  ring,
} from './lifecycle';
import { roomRoutes } from './room';
import { signalRoutes } from './signals';
import type { ServerCall } from './types';

/** People can call those they share a chat with, unless a block or a privacy choice forbids it. */
function mayCall(state: State, caller: Account, calleeId: string): boolean {
  const callee = state.accounts.get(calleeId);
  if (!callee || callee === caller || callee.privacy.calls === 'nobody') return false;
  // A block in either direction is enough.
  if (callee.blocked.has(caller.id) || caller.blocked.has(calleeId)) return false;
  return [...state.chats.values()].some(
    ({ kind, members }) => kind !== 'channel' && members.has(caller.id) && members.has(calleeId),
  );
}

function checkCallRate({ state, me }: Call): void {
  const since = state.clock.now() - 60_000;
  // Finished calls count as well. This works because they stay in the list for a day after they
  // end.
  const recent = [...state.calls.byId.values()].filter(
    (call) => call.callerId === me.id && call.startedAt > since,
  );
  if (recent.length >= state.limits.callsPerMinute) refuse('rate_limited', { retryAfter: 60 });
}

/**
 * The call starts with no participants and is not stored yet; start does both before anybody is
 * notified.
 */
function createCall({ state, me, body }: Call, group: boolean): ServerCall {
  return {
    id: serverId('k'),
    callerId: me.id,
    requestId: optionalText(body, 'requestId', 64),
    conversationId: optionalText(body, 'conversationId', 64),
    mode: oneOf(body, 'mode', ['voice', 'video']),
    group,
    status: 'ringing',
    version: 0,
    transport: body.p2p === true && !group ? 'p2p' : 'sfu',
    delivered: false,
    startedAt: state.clock.now(),
    participants: new Map(),
    signals: [],
    room: { tokens: new Map(), seats: new Map(), joinsToRefuse: 0, isHeldElsewhere: false },
  };
}

function start(request: Call) {
  const { state, me, body } = request;
  // Comes before all other checks. Otherwise a repeated request would be refused as busy because
  // of the very call it had placed. A call that has already ended is returned as well.
  const repeated = [...state.calls.byId.values()].find(
    (call) => call.callerId === me.id && call.requestId && call.requestId === body.requestId,
  );
  if (repeated) return callView(repeated, me.id);

  // Without duplicates, so naming one person twice doesn't make it a group call.
  const wanted = [...new Set(texts(body, 'calleeIds', state.limits.groupMembers))];
  const chatId = optionalText(body, 'conversationId', 64);
  const chat = chatId === undefined ? undefined : state.chats.get(chatId);
  if (chatId !== undefined && !chat?.members.has(me.id)) refuse('forbidden');
  // People who can't be called are left out without a word; the request fails only when nobody
  // remains.
  const callees = wanted.filter((id) => mayCall(state, me, id) && (chat?.members.has(id) ?? true));
  if (callees.length === 0) refuse('forbidden');
  // The caller takes a place too: a limit of 8 allows 7 callees.
  if (callees.length >= state.limits.callPeople) refuse('capacity');
  checkCallRate(request);
  const busy = new Set(callees.filter((id) => activeCallOf(state, id)));
  // One free callee is enough. With two callees of whom one is busy, the call goes ahead and rings
  // the other.
  if (busy.size === callees.length || activeCallOf(state, me.id)) refuse('busy');

  // Counts the people asked for, not those who may be called, so a call to two people stays a
  // group call when one is left out.
  const call = createCall(request, wanted.length > 1 || chat?.kind === 'group');
  // The caller counts as accepted at once, but joinedAt stays empty until the first callee
  // accepts, which keeps the ringing out of the talking time.
  addParticipant(call, me.id, 'accepted');
  for (const id of callees) {
    // Everybody starts as busy, and ring changes that to invited for those who are free. Busy
    // people stay listed without being rung.
    const person = addParticipant(call, id, 'busy');
    if (!busy.has(id)) ring(state, call, person);
  }
  // Simulated users have no app that polls for the call.
  call.delivered = callees.some((id) => state.accounts.get(id)?.script?.auto);
  // Stored before the notification, so a client that asks right away finds the call.
  state.calls.byId.set(call.id, call);
  callChanged(state, call);
  return callView(call, me.id);
}

function active({ state, me }: Call) {
  const call = activeCallOf(state, me.id);
  // A callee asking for the active call shows that the call reached a device. Only the first time
  // changes it and notifies, and the caller's own question doesn't count.
  if (call && !call.delivered && call.callerId !== me.id) {
    call.delivered = true;
    callChanged(state, call);
  }
  return { call: call && callView(call, me.id) };
}

/** A second device of the same user is refused: the first one has taken the call. */
function ringingCallOf(request: Call): ReturnType<typeof callOf> {
  const { call, person } = callOf(request);
  return isLive(call) && person.state === 'invited' ? { call, person } : refuse('conflict');
}

function answer(request: Call) {
  const { call, person } = ringingCallOf(request);
  // One end that can't connect directly is enough to move the call to the room. This is set before
  // accept, which notifies everybody.
  if (request.body.p2p !== true) call.transport = 'sfu';
  accept(request.state, call, person);
  return callView(call, person.id);
}

function decline(request: Call) {
  const { call, person } = ringingCallOf(request);
  dropOut(request.state, call, person, 'declined');
  return callView(call, person.id);
}

function end(request: Call) {
  const { state, query } = request;
  const { call, person } = callOf(request);
  // Any other reason from the client is ignored.
  const reason = query.get('reason') === 'connect_failed' ? 'connect_failed' : undefined;
  // Ending a call that is still ringing for this person counts as declining it. If the call is
  // over or the person has already left, neither branch runs and the current view is returned, so
  // a repeated request does no harm.
  if (isLive(call) && person.state === 'invited') dropOut(state, call, person, 'declined');
  else if (isLive(call) && person.state === 'accepted') {
    // Ends the call for everybody only once it has been accepted. Before that, the caller drops
    // out instead, which cancels it.
    if (query.get('all') === 'true' && call.status === 'accepted') finish(state, call, 'ended');
    else dropOut(state, call, person, 'left', reason);
  }
  return callView(call, person.id);
}

function invite(request: Call) {
  const { state, me, body } = request;
  const { call } = joinedCallOf(request);
  const userId = text(body, 'userId', 64);
  const known = call.participants.get(userId);
  // People who left, declined, missed the call or were busy take no place, and can be rung again.
  const present = [...call.participants.values()].filter(
    (person) => person.state === 'accepted' || person.state === 'invited',
  );
  if (known && present.includes(known)) refuse('already_in_call');
  if (!mayCall(state, me, userId)) refuse('forbidden');
  if (present.length >= state.limits.callPeople) refuse('call_full');
  // This limit counts everybody who was ever added, including those who left, but not a person who
  // is being rung again.
  if (!known && call.participants.size >= state.limits.callInvites) refuse('invite_limit');
  if (known && known.rings >= state.limits.callRingsPerPerson) refuse('ring_limit');
  if (activeCallOf(state, userId)) refuse('busy');

  // Somebody who was in the call before keeps the same entry, so their identity and number of
  // rings carry on.
  ring(state, call, known ?? addParticipant(call, userId, 'invited'));
  call.group = true;
  // Turning a direct call into a room call gives those already in it a new time-out for their
  // media. All changes come before callChanged, so one notification covers them.
  moveToRoom(state, call);
  callChanged(state, call);
  return callView(call, me.id);
}

export const callRoutes = [
  route('POST /v1/calls', start),
  route('GET /v1/calls/active', active, { tagged: true }),
  route('GET /v1/calls/:call', (request) => callView(callOf(request).call, request.me.id), {
    tagged: true,
  }),
  route('POST /v1/calls/:call/accept', answer),
  route('POST /v1/calls/:call/decline', decline),
  route('POST /v1/calls/:call/end', end),
  route('POST /v1/calls/:call/invite', invite),
  ...signalRoutes,
  ...roomRoutes,
  ...callLogRoutes,
];
