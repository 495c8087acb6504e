/** Who is in a group call, who is being rung, and why somebody can't be added. */
import { ApiError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { CallParticipant, CallRecord } from '#/net/records';
import { ownState } from './callKinds';

/**
 * The order matters: callRoster uses each group's index here as its sort rank, so joined is 0,
 * ringing 1 and notJoined 2.
 */
export const ROSTER_GROUPS = ['joined', 'ringing', 'notJoined'] as const;

export interface RosterEntry {
  id: string;
  group: (typeof ROSTER_GROUPS)[number];
  /** Only for those who have not joined. */
  state?: CallParticipant['state'];
}

/**
 * Also decides who is listed as notJoined: entryOf drops a participant whose state is neither
 * accepted, invited nor a key of this map.
 */
const UNANSWERED = new Map<string, TextKey>([
  ['declined', 'shared.call.stateDeclined'],
  ['missed', 'shared.call.stateMissed'],
  ['left', 'shared.call.stateLeft'],
  ['busy', 'shared.call.stateBusy'],
]);

/**
 * Returns a list of one or none, so that flatMap in callRoster can leave a person out without a
 * separate filter.
 */
function entryOf({ id, state }: CallParticipant): RosterEntry[] {
  if (state === 'accepted') return [{ id, group: 'joined' }];
  if (state === 'invited') return [{ id, group: 'ringing' }];
  return UNANSWERED.has(state) ? [{ id, group: 'notJoined', state }] : [];
}

export function callRoster(record: CallRecord | undefined, meId?: UserId): RosterEntry[] {
  // The own entry ranks -1, ahead of joined at 0, even while it is still ringing. Without meId
  // only the groups decide, and within a group the order of the record stays. The sort works on
  // the new array from flatMap, so the record itself isn't reordered.
  const rank = ({ id, group }: RosterEntry) => (id === meId ? -1 : ROSTER_GROUPS.indexOf(group));
  return (record?.participants ?? [])
    .flatMap(entryOf)
    .sort((one, other) => rank(one) - rank(other));
}

export const canAddPerson = (record: CallRecord | undefined, meId?: UserId): boolean =>
  record?.status === 'accepted' && ownState(record, meId) === 'accepted';

export const knownIds = (record?: CallRecord): string[] =>
  (record?.participants ?? []).map(({ id }) => id);

export function ringingIds(record: CallRecord | undefined, meId?: UserId): string[] {
  if (record?.status !== 'accepted') return [];
  // ownState is asked here about other people's ids to read their state, not about the own one.
  return knownIds(record).filter((id) => id !== meId && ownState(record, id) === 'invited');
}

export function groupTitle(names: readonly string[], most = 3): string {
  const shown = names.slice(0, most).join(', ');
  // With five names and a limit of three, n is 2 and the title names three and counts two. With
  // exactly three, n is 0 and the plain list is enough.
  const n = names.length - most;
  return n > 0 ? t('shared.call.groupTitleMore', { names: shown, n }) : shown;
}

export const unansweredNote = (state: CallParticipant['state']): string =>
  t(UNANSWERED.get(state) ?? 'shared.call.stateBusy');

const INVITE_REFUSALS = new Map<string, TextKey>([
  ['busy', 'shared.call.addBusy'],
  ['forbidden', 'shared.call.addBlocked'],
  ['call_full', 'shared.call.addFull'],
  ['already_in_call', 'shared.call.addAlready'],
  ['invite_limit', 'shared.call.addLimit'],
  ['ring_limit', 'shared.call.addRingLimit'],
  ['callee_rate_limited', 'shared.call.addTooOften'],
  ['rate_limited', 'shared.call.rateLimited'],
  ['not_accepted', 'shared.call.addEnded'],
  ['conflict', 'shared.call.addEnded'],
  ['not_found', 'shared.call.addEnded'],
]);

export function inviteError(error: unknown, name: string): string {
  if (!(error instanceof ApiError)) return t('shared.call.addFailed');
  // The fallback for a code that INVITE_REFUSALS doesn't list: status 429 still gives the rate
  // limit text, and other statuses give the general failure. A listed code wins over the status.
  const general = error.status === 429 ? 'shared.call.rateLimited' : 'shared.call.addFailed';
  return t(INVITE_REFUSALS.get(error.code) ?? general, { name });
}
