/**
 * The server's side of a direct call: ICE settings, the signal relay, the heartbeat, the fallback.
 */
import type { IceSettings, SignalBatch } from '../../src/net/records';
import { oneOf, queryNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import {
  callChanged,
  callOf,
  callView,
  expectMedia,
  isLive,
  joinedCallOf,
  moveToRoom,
} from './lifecycle';

const answerAfterEndMs = 60_000;
const mostSignals = 2000;

function ice(request: Call): IceSettings {
  joinedCallOf(request);
  const { callRelayOnly, callDirectTimeoutMs } = request.state.limits;
  return { iceServers: [], relayOnly: callRelayOnly > 0, connectTimeoutMs: callDirectTimeoutMs };
}

function postSignal(request: Call): undefined {
  const { call, person } = joinedCallOf(request);
  const kind = oneOf(request.body, 'kind', ['offer', 'answer', 'ice', 'ice-done']);
  if (call.transport !== 'p2p') refuse('conflict', { message: 'the call is not direct' });
  // The limit is for the whole call, both people together: number 2000 is stored and the next is
  // refused.
  if (call.signals.length >= mostSignals) refuse('rate_limited');
  // `readSignals` relies on `seq` being the array index plus one: `after=3` slices from index 3,
  // which is seq 4. Removing entries from the array would break this.
  const seq = call.signals.length + 1;
  call.signals.push({ seq, kind, data: request.body.data, from: person.id });
}

function readSignals(request: Call): SignalBatch {
  const { call, person } = callOf(request);
  const after = queryNumber(request.query, 'after', 0, Number.MAX_SAFE_INTEGER);
  if (!isLive(call)) {
    // For a minute after the end, polling pages still learn that the call is over; later the call
    // counts as unknown.
    const isOld = request.state.clock.now() - (call.endedAt ?? 0) > answerAfterEndMs;
    return isOld ? refuse('not_found') : { signals: [], transport: 'ended' };
  }
  // People who join later must not see the network addresses of the first two.
  const waiting = call.transport === 'p2p' ? call.signals.slice(after) : [];
  // Readers don't get their own signals back, so the numbers they see can have gaps.
  const signals = waiting.flatMap(({ from, ...signal }) => (from === person.id ? [] : [signal]));
  return { signals, transport: call.transport };
}

function ping(request: Call): undefined {
  const { state } = request;
  const { call, person } = joinedCallOf(request);
  if (call.transport !== 'p2p') return;
  person.hadMedia = true;
  // Media of a direct call doesn't pass through here, so each ping stands for it and renews the
  // wait. Once the call has moved to the room, pings change nothing.
  expectMedia(state, call, person, state.limits.callPingSeconds);
}

function fallback(request: Call) {
  const { call, person } = joinedCallOf(request);
  // Both pages may ask for this. Whoever comes after the move just gets the current view, without
  // a second change.
  if (call.transport === 'p2p') {
    moveToRoom(request.state, call);
    callChanged(request.state, call);
  }
  return callView(call, person.id);
}

export const signalRoutes = [
  route('GET /v1/calls/:call/ice', ice),
  route('POST /v1/calls/:call/signal', postSignal),
  route('GET /v1/calls/:call/signals', readSignals),
  route('POST /v1/calls/:call/ping', ping),
  route('POST /v1/calls/:call/fallback', fallback),
];
