/**
 * Scheduled messages, for unencrypted chats only. When due, an entry is sent as a message with the
 * same id. One that can't be sent is kept for a week, with the reason.
 */

import { chatOf } from '../chats/membership';
import { iso } from '../chats/views';
import { notify } from '../core/events';
import { newId, optionalText, time } from '../core/input';
import { Refusal, refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Message, Scheduled, ScheduleFailure, State } from '../types';
import { checkMayWrite, plainBody, send } from './sending';

const dayMs = 86_400_000;

export const scheduledRoutes = [
  route('GET /v1/conversations/:chat/scheduled', (call) => {
    // chatOf comes first, so that the chat is checked before its entries are listed.
    const { chat } = chatOf(call);
    const own = ownEntries(call).filter((entry) => entry.chatId === chat.id);
    return { scheduled: own.sort((a, b) => a.sendAt - b.sendAt).map(entryView) };
  }),
  route('POST /v1/conversations/:chat/scheduled', create),
  route('PATCH /v1/scheduled/:entry', change),
  route('DELETE /v1/scheduled/:entry', (call) => {
    drop(call.state, entryOf(call));
    return undefined;
  }),
  route('POST /v1/scheduled/:entry/send', (call) => {
    const { state, me, ids } = call;
    // Sent already: the answer to the first try was lost.
    if (state.messages.get(ids.entry ?? '')?.authorId === me.id) return undefined;
    const entry = entryOf(call);
    // Send before dropping: if the message is refused, post throws and the entry stays with its
    // timer. After success the message has the entry's id, which is how the check above recognises
    // a repeat.
    post(state, entry);
    drop(state, entry);
    return undefined;
  }),
];

const ownEntries = ({ state, me }: Call) =>
  [...state.scheduled.values()].filter((entry) => entry.userId === me.id);

function entryOf({ state, me, ids }: Call): Scheduled {
  const entry = state.scheduled.get(ids.entry ?? '');
  // Someone else's entry is answered like a missing one.
  return entry?.userId === me.id ? entry : refuse('not_found');
}

/**
 * Picks the fields for the client, leaving out the owner and the timer's cancel function.
 */
const entryView = ({ id, chatId, body, replyTo, sendAt, failed }: Scheduled) => {
  return { id, conversationId: chatId, body, replyTo, sendAt: iso(sendAt), failed };
};

function create(call: Call) {
  const { state, me, body } = call;
  const id = newId(body.id);
  const known = state.scheduled.get(id);
  // A repeat by the owner returns the stored entry, even if the new request has another text or
  // time.
  if (known) return known.userId === me.id ? entryView(known) : refuse('conflict');
  const sent = state.messages.get(id);
  if (sent && sent.authorId !== me.id) refuse('conflict');
  // The entry has been sent already. The answer is built from the message, with the time it was
  // created as sendAt.
  if (sent) return entryView({ ...sent, userId: me.id, sendAt: sent.createdAt });

  const { chat } = chatOf(call);
  checkMayWrite(state, chat, call);
  const entry: Scheduled = {
    id,
    chatId: chat.id,
    userId: me.id,
    body: plainBody(state, chat, body),
    replyTo: optionalText(body, 'replyTo', 64) || undefined,
    sendAt: timeToCome(call),
  };
  // Failed entries count too until they are dropped. With a limit of 2, the third entry is
  // refused.
  if (ownEntries(call).length >= state.limits.scheduledPerUser) refuse('schedule_limit');
  state.scheduled.set(id, entry);
  plan(state, entry);
  notifyOwner(state, entry);
  return entryView(entry);
}

function timeToCome({ state, body }: Call): number {
  const sendAt = time(body, 'sendAt');
  // The present moment is already too late.
  return sendAt > state.clock.now() ? sendAt : refuse('invalid_request', { message: 'too late' });
}

/** A new time clears the failure. */
function change(call: Call) {
  const { state, body } = call;
  const entry = entryOf(call);
  const chat = state.chats.get(entry.chatId);
  // Check the time before changing the text, so that a refused time leaves the entry as it was.
  const sendAt = body.sendAt === undefined ? undefined : timeToCome(call);
  if (body.body !== undefined && chat) entry.body = plainBody(state, chat, body);
  if (sendAt !== undefined) {
    entry.sendAt = sendAt;
    // A change of text alone gets here neither to clear the failure nor to move the timer.
    entry.failed = undefined;
    plan(state, entry);
  }
  notifyOwner(state, entry);
  return entryView(entry);
}

function plan(state: State, entry: Scheduled): void {
  // An entry has one timer at most. After a failure that is the one that deletes it, which would
  // otherwise still remove an entry with a new time.
  entry.cancelTimer?.();
  entry.cancelTimer = state.clock.at(entry.sendAt, () => sendDue(state, entry));
}

function post(state: State, entry: Scheduled): Message {
  // Look up account and chat again, since the owner may have left after scheduling.
  const me = state.accounts.get(entry.userId);
  const chat = state.chats.get(entry.chatId);
  if (!me || !chat?.members.has(me.id)) return refuse('forbidden');
  const { id, body, replyTo } = entry;
  return send(state, chat, { me }, { id, body, replyTo });
}

/**
 * Maps the codes of refusals to the reasons shown to the owner. "late" is handled in sendDue, and
 * codes not listed become "invalid".
 */
const failures: Record<string, ScheduleFailure> = {
  blocked: 'blocked',
  group_frozen: 'frozen',
  e2ee_required: 'encrypted',
  forbidden: 'disabled',
};

function sendDue(state: State, entry: Scheduled): void {
  try {
    const lateMs = state.clock.now() - entry.sendAt;
    // The timer may run long after the set time. With a limit of 60 seconds, a delay of 60,000 ms
    // is still sent and 60,001 ms is not.
    if (lateMs > state.limits.scheduleLateSeconds * 1000) refuse('late');
    post(state, entry);
    drop(state, entry);
  } catch (error) {
    // Only a refusal is a failure of the entry; other errors are passed on and leave it unmarked.
    if (!(error instanceof Refusal)) throw error;
    entry.failed = error.code === 'late' ? 'late' : (failures[error.code] ?? 'invalid');
    const until = state.clock.now() + state.limits.scheduleFailedDays * dayMs;
    // Stored in cancelTimer, so that a new time or a manual send cancels the deletion. With 7 days
    // it is due 604,800,000 ms from now.
    entry.cancelTimer = state.clock.at(until, () => drop(state, entry));
    notifyOwner(state, entry);
  }
}

function drop(state: State, entry: Scheduled): void {
  // The timer holds the entry itself, so without this it could still send a message after the
  // entry was deleted.
  entry.cancelTimer?.();
  state.scheduled.delete(entry.id);
  notifyOwner(state, entry);
}

/**
 * Only the owner hears of it, and only which chat it concerns; the entries themselves have to be
 * fetched.
 */
const notifyOwner = (state: State, { userId, chatId }: Scheduled) =>
  notify(state, [userId], { name: 'conv', data: { c: chatId } });
