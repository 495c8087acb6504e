/** Each user's call log, written when a call ends. */
import type { CallLogEntry } from '../../src/net/records';
import { iso } from '../chats/views';
import { notify } from '../core/events';
import { type Call, route } from '../core/routes';
import type { State } from '../types';
import type { Participant, ServerCall } from './types';

/**
 * Entries kept for each user; the oldest go first.
 */
const longestLog = 200;

/**
 * Reads the final states, so it must run after everybody has been released from the call. A caller
 * gets a joinedAt only when somebody accepts; without one, the status of the call decides the
 * caller's outcome.
 */
function outcomeOf(call: ServerCall, person: Participant): CallLogEntry['outcome'] {
  if (person.joinedAt !== undefined) {
    // If this person's media had once connected, a later failure still counts as an answered call.
    const hasFailed = call.endReason === 'connect_failed' || call.endReason === 'media_timeout';
    return hasFailed && !person.hadMedia ? 'failed' : 'answered';
  }
  // Somebody who was busy, or whose caller gave up, also ends here as missed.
  if (person.id !== call.callerId) return person.state === 'declined' ? 'declined' : 'missed';
  if (call.status === 'declined') return 'declined';
  return call.status === 'missed' ? 'no_answer' : 'cancelled';
}

export function writeCallLogs(state: State, call: ServerCall): void {
  const everybody = [...call.participants.values()];
  for (const person of everybody) {
    const outcome = outcomeOf(call, person);
    // Each person has their own times, so leaving a group call early gives a shorter entry.
    // Joining at 10,000 ms and leaving at 55,400 gives 45,400, logged as 45 seconds.
    const talkedMs = outcome === 'answered' ? (person.leftAt ?? 0) - (person.joinedAt ?? 0) : 0;
    const entry: CallLogEntry = {
      callId: call.id,
      conversationId: call.conversationId,
      group: call.group,
      peers: everybody
        .filter((other) => other !== person)
        .map(({ id }) => ({ id, name: state.accounts.get(id)?.name })),
      outcome,
      dir: person.id === call.callerId ? 'out' : 'in',
      mode: call.mode,
      startedAt: iso(call.startedAt),
      durationSec: Math.round(talkedMs / 1000),
    };
    const older = state.calls.logs.get(person.id) ?? [];
    // The new entry goes in front, so a full log of 200 loses its last one.
    state.calls.logs.set(person.id, [entry, ...older].slice(0, longestLog));
  }
  notify(state, call.participants.keys(), { name: 'call_history' });
}

const logOf = ({ state, me }: Call) => state.calls.logs.get(me.id) ?? [];

/**
 * Changes only the user's own log; the other people keep their entries for the same call. An
 * unknown call id removes nothing, but still notifies.
 */
function replaceLog({ state, me }: Call, entries: CallLogEntry[]): undefined {
  state.calls.logs.set(me.id, entries);
  notify(state, [me.id], { name: 'call_history' });
}

export const callLogRoutes = [
  route('GET /v1/calls/history', (request) => ({ calls: logOf(request) }), { tagged: true }),
  route('DELETE /v1/calls/history', (request) => replaceLog(request, [])),
  route('DELETE /v1/calls/history/:call', (request) =>
    replaceLog(
      request,
      logOf(request).filter((entry) => entry.callId !== request.ids.call),
    ),
  ),
];
