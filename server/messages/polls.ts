/** Votes on polls. Their counts outlive the message, which may be on devices only. */

import { chatOf } from '../chats/membership';
import { changed } from '../core/events';
import { list } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Account, Chat, Member, Message, Poll } from '../types';
import { isMeantFor } from './copies';

/**
 * Ids beyond this number are left out of the answer, not refused.
 */
const mostAtOnce = 50;

export const pollRoutes = [
  route('GET /v1/conversations/:chat/polls', (call) => {
    const { chat, member } = chatOf(call);
    const ids = (call.query.get('ids') ?? '').split(',').slice(0, mostAtOnce);
    // Ids that give no poll are dropped, so the answer can be shorter than the question; clients
    // match by messageId, not by position.
    const polls = ids.flatMap((id) => {
      const message = pollMessage(call, chat, member, id);
      return message ? pollView(message, call.me) : [];
    });
    return { polls };
  }),
  route('PUT /v1/conversations/:chat/polls/:poll/vote', vote),
  route('POST /v1/conversations/:chat/polls/:poll/close', (call) => {
    const { chat, message } = pollOf(call);
    if (message.authorId !== call.me.id) refuse('forbidden');
    // Closing again returns the same view but notifies nobody.
    if (!message.poll.closed) {
      message.poll.closed = true;
      changed(call.state, chat);
    }
    return pollView(message, call.me);
  }),
];

type PollMessage = Message & { poll: Poll };

function pollMessage({ state }: Call, chat: Chat, member: Member, id: string) {
  const message = state.messages.get(id);
  // Doesn't look at keptFor, so a poll is still found after its text has left the server.
  const isThere = message?.chatId === chat.id && isMeantFor(member, message) && !message.deleted;
  return isThere && message.poll ? (message as PollMessage) : undefined;
}

function pollOf(call: Call): { chat: Chat; message: PollMessage } {
  const { chat, member } = chatOf(call);
  const message = pollMessage(call, chat, member, call.ids.poll ?? '');
  if (!message) return refuse('not_found');
  // A frozen group stops voting and closing. Reading goes through pollMessage directly and still
  // works.
  return chat.frozen ? refuse('group_frozen') : { chat, message };
}

/** Replaces the earlier vote; an empty one takes it back. */
function vote(call: Call) {
  const { chat, message } = pollOf(call);
  const { poll } = message;
  if (poll.closed) refuse('poll_closed');
  // Naming an option twice counts once, and so passes as one choice in a poll that allows only
  // one.
  const choices = [...new Set(list(call.body, 'choices', poll.options))].map(Number);
  // Choices are positions: with 3 options, 0 to 2 are valid. Anything else would add a stray entry
  // to the counts.
  const areOptions = choices.every(
    (choice) => Number.isInteger(choice) && choice >= 0 && choice < poll.options,
  );
  if (!areOptions || (!poll.multiple && choices.length > 1)) refuse('invalid_request');
  // Someone without choices has to leave the map, because its size is the number of voters.
  if (choices.length > 0) poll.votes.set(call.me.id, choices);
  else poll.votes.delete(call.me.id);
  changed(call.state, chat);
  return pollView(message, call.me);
}

function pollView({ id, authorId, poll }: PollMessage, me: Account) {
  // Starts with a zero for every option, so those without votes are listed too. With 3 options and
  // the votes [0, 2] and [2], counts become [1, 0, 2] with 2 voters.
  const counts = Array.from({ length: poll.options }, () => 0);
  for (const choices of poll.votes.values()) {
    for (const choice of choices) counts[choice] = (counts[choice] ?? 0) + 1;
  }
  return {
    messageId: id,
    mine: poll.votes.get(me.id) ?? [],
    counts,
    voters: poll.votes.size,
    closed: poll.closed,
    canClose: authorId === me.id && !poll.closed,
    multiple: poll.multiple,
  };
}
