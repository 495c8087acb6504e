/** Requests for messages, scheduled messages and polls. */
import { BodyParseError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { decodePoll } from '#/model/bodies/pollBody';
import { checkList } from '#/model/checks/members';
import { checkedMessage, checkedMessages } from '#/model/checks/messages';
import type { ServerMessage } from '#/model/records';
import type { Caller } from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import { encodeText, path, query } from '#/net/http/path';
import type { MessagesApi, PollSummary } from '#/net/types';
import { checkedPoll, checkedScheduled, usable } from './checkedAnswers';

/**
 * Turns an empty list into undefined, so a message without mentions is sent the same way whether
 * the caller passed an empty list or none.
 */
const whenAny = <T>(list?: T[]) => (list && list.length > 0 ? list : undefined);

/**
 * Gives the number of options and whether several may be chosen, but none of the poll's texts. A
 * body that is no poll gives undefined.
 */
function pollSummary(body: string): PollSummary | undefined {
  const poll = decodePoll(body);
  return poll && { options: poll.options.length, multiple: poll.multiple };
}

/**
 * Reads one page of messages before the given `seq`. The elements are unchecked, because
 * `wholePage` has to compare how many arrived with how many are usable.
 */
type ReadPage = (before: number) => Promise<unknown[]>;

/**
 * Callers take a short page for the start of the history. Where messages had to be left out, this
 * reads on, or the ones before them would never be fetched.
 */
async function wholePage(read: ReadPage, chat: ChatId, before: number, limit: number) {
  // Collects over several reads, oldest first. Each further page is older, so it goes in front.
  let messages: ServerMessage[] = [];
  for (let cursor = before; ; ) {
    const received = await read(cursor);
    const checked = checkedMessages(received, chat);
    messages = [...checked, ...messages];
    // Example with a limit of 50: 50 messages arrive and 48 are usable, so it reads on. The next
    // 50 are all usable, which makes 98, and the newest 50 of them are returned. The other 48 are
    // dropped here and can be read again with the next page.
    const isWhole = checked.length === received.length || messages.length >= limit;
    // Fewer messages than the limit means that the server has no older ones, so a short result is
    // right even if some were left out. `slice` takes from the end, which keeps the newest
    // messages next to `before`.
    if (isWhole || received.length < limit) return messages.slice(-limit);
    // Pages are in ascending order, so the first usable message has the lowest `seq`. Without one
    // the cursor stays where it was.
    const oldest = checked[0]?.seq ?? cursor;
    // An unmoved cursor would fetch the same page forever. Returning a short page instead would
    // look like the start of the history, so this is an error.
    if (oldest === cursor) throw new BodyParseError('a page without a usable message');
    cursor = oldest;
  }
}

/** `onDeleted` is called for every page that contains a deleted message. */
export function messageRequests({ json }: Caller, onDeleted: () => void): MessagesApi {
  const messagesOf = (chat: ChatId) => path`/v1/conversations/${chat}/messages`;
  const messageOf = (chat: ChatId, id: MessageId) => path`/v1/conversations/${chat}/messages/${id}`;
  /**
   * The server has taken the message. The answer can't give it another id or chat, because the
   * sender's own copy is stored under these.
   */
  async function post<T extends { id: string }>(chat: ChatId, body: T, signal?: AbortSignal) {
    const answer = await json<object>('POST', messagesOf(chat), { body, signal });
    // The spread comes first so that `id` and `conversationId` win over members of the same name
    // in the answer.
    return usable(checkedMessage({ ...answer, id: body.id, conversationId: chat }, chat));
  }
  return {
    async messages(chat, before = 0, limit = 50, signal) {
      const read = async (cursor: number) => {
        const url = messagesOf(chat) + query({ before: cursor, limit });
        return listIn(await json('GET', url, { signal }), 'messages');
      };
      const messages = await wholePage(read, chat, before, limit);
      // Looks at the page before `op` messages are taken out, so a deleted one among them counts
      // too. One call is made per page, however many deleted messages it has.
      if (messages.some((message) => message.deleted)) onDeleted();
      return messages.filter((message) => message.kind !== 'op');
    },
    // The poll summary is made from the text itself. A forwarded message or one with media gets
    // none, even if its text would decode as a poll.
    send: async (chat, id, body, replyTo, mediaId, forwarded, mentions) =>
      post(chat, {
        id,
        body,
        replyTo,
        mediaId,
        forwarded: forwarded || undefined,
        mentions: whenAny(mentions),
        poll: forwarded || mediaId ? undefined : pollSummary(body),
      }),
    // The text exists only inside `ciphers`, one entry for each device. So the poll summary can't
    // be derived here as in `send`, and the caller passes it in.
    async sendSealed(chat, id, ciphers, replyTo, mediaId, silent, forwarded, poll, signal) {
      const body = {
        id,
        replyTo,
        mediaId,
        silent: silent || undefined,
        forwarded: forwarded || undefined,
        poll,
        ciphers: ciphers.map(({ userId, deviceId, body }) => ({ userId, device: deviceId, body })),
      };
      // Reactions to it will be sealed, so the server can only have made these up.
      const { reactions: _, ...message } = await post(chat, body, signal);
      return message;
    },
    edit: async (chat, id, body) => json('PATCH', messageOf(chat, id), { body: { body } }),
    // A `seq` of 0 is treated like a missing one and passed on as undefined; `react` does the
    // same.
    deleteMessage: async (chat, id, seq) =>
      json('DELETE', messageOf(chat, id) + query({ seq: seq || undefined })),
    react: async (chat, id, emoji, on, seq, signal) =>
      json('POST', `${messageOf(chat, id)}/reactions`, {
        body: { emoji, on, seq: seq || undefined },
        signal,
      }),
    async search(q, signal) {
      const answer = await json('GET', `/v1/search${query({ q })}`, { signal });
      const hits = checkedMessages(listIn(answer, 'hits'), '');
      return hits.filter(({ conversationId }) => conversationId !== '');
    },

    scheduled: async (chat, signal) =>
      checkList(
        listIn(
          await json('GET', path`/v1/conversations/${chat}/scheduled`, { signal }),
          'scheduled',
        ),
        checkedScheduled,
      ),
    // The time is sent in UTC, whatever the local zone. `toISOString` throws on an invalid date,
    // so such a call fails before any request is made.
    schedule: async (chat, id, body, sendAt, replyTo, mentions) =>
      json('POST', path`/v1/conversations/${chat}/scheduled`, {
        body: { id, body, sendAt: sendAt.toISOString(), replyTo, mentions: whenAny(mentions) },
      }),
    // Both members are optional. Without a `sendAt` the `?.` leaves it undefined, so a change of
    // text alone names no new time.
    reschedule: async (id, { body, sendAt }) =>
      json('PATCH', path`/v1/scheduled/${id}`, { body: { body, sendAt: sendAt?.toISOString() } }),
    cancelScheduled: async (id) => json('DELETE', path`/v1/scheduled/${id}`),
    sendScheduled: async (id) => json('POST', path`/v1/scheduled/${id}/send`),

    async polls(chat, ids, signal) {
      // Each id is encoded on its own and joined afterwards, so the commas between ids stay plain
      // separators.
      const url = `${path`/v1/conversations/${chat}/polls`}?ids=${ids.map(encodeText).join(',')}`;
      return checkList(listIn(await json('GET', url, { signal }), 'polls'), checkedPoll);
    },
    // Sends the full list of choices with a PUT, so a changed vote needs every choice that should
    // stand and not just the new one.
    votePoll: async (chat, id, choices) =>
      json('PUT', path`/v1/conversations/${chat}/polls/${id}/vote`, { body: { choices } }),
    closePoll: async (chat, id) => json('POST', path`/v1/conversations/${chat}/polls/${id}/close`),
  };
}
