/** Checks the smaller records in the server's answers, as `model/checks` does for chats. */
import { BodyParseError } from '#/base/errors';
import { isRecord } from '#/base/json';
import {
  checkMembers,
  checksOf,
  count,
  identified,
  isCount,
  isId,
  listOf,
  neededTime,
  text,
  time,
} from '#/model/checks/members';
import type {
  CallLogEntry,
  ExitNotice,
  FoundUser,
  GoneChat,
  Invite,
  MessageChange,
  PollState,
  ScheduledMessage,
} from '#/net/records';

/** For an answer that is one record: throws if a check found it unusable. */
export function usable<T>(checked: T | undefined): T {
  if (checked === undefined) throw new BodyParseError('the answer lacks what identifies it');
  return checked;
}

export const checkedPerson = identified<FoundUser>(
  'id',
  checksOf<FoundUser>({ name: text(''), username: text() }),
);

const EXIT = checksOf<ExitNotice>({
  id: text(''),
  body: text(''),
  senderId: text(),
  createdAt: time(),
  seq: count(),
});

export const checkedExit = (value: unknown): ExitNotice | undefined =>
  isRecord(value) ? checkMembers(value, EXIT) : undefined;

/** Without its reason a loss would erase the chat from this device, so it must be complete. */
export const checkedLoss = (value: unknown): GoneChat | undefined =>
  isRecord(value) && isId(value.id) && isId(value.at) && isId(value.reason)
    ? (value as unknown as GoneChat)
    : undefined;

const CHANGE = checksOf<MessageChange>({ seq: count(0), userId: text(''), emoji: text() });

export function checkedChange(value: unknown): MessageChange | undefined {
  if (!isRecord(value) || !isId(value.messageId) || !isCount(value.messageSeq)) return undefined;
  // An edit to something that is no text would replace the stored text with nothing.
  const hasBody = value.body === undefined || typeof value.body === 'string';
  return hasBody ? checkMembers(value, CHANGE) : undefined;
}

const numbers = listOf((value) => (isCount(value) ? value : undefined), []);

export const checkedPoll = identified<PollState>(
  'messageId',
  checksOf<PollState>({ mine: numbers, counts: numbers, voters: count(0) }),
);

export const checkedScheduled = identified<ScheduledMessage>(
  'id',
  checksOf<ScheduledMessage>({ body: text(''), sendAt: neededTime, failed: text() }),
);

const peer = identified<CallLogEntry['peers'][number]>('id', checksOf({ name: text() }));

export const checkedLogEntry = identified<CallLogEntry>(
  'callId',
  checksOf<CallLogEntry>({ peers: listOf(peer, []), startedAt: neededTime, durationSec: count(0) }),
);

export const checkedInvite = identified<Invite>(
  'id',
  checksOf<Invite>({ expiresAt: neededTime, uses: count(0), maxUses: count() }),
);
