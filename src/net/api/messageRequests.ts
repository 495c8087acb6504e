/** Requests for messages, scheduled messages and polls. */
import { decodePoll } from '#/model/bodies/pollBody';
import type { ServerMessage } from '#/model/records';
import type { Caller } from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import { encodeText, path, query } from '#/net/http/path';
import type { MessagesApi, PollState, PollSummary, ScheduledMessage, SearchHit } from '#/net/types';

const whenAny = <T>(list?: T[]) => (list && list.length > 0 ? list : undefined);

function pollSummary(body: string): PollSummary | undefined {
  const poll = decodePoll(body);
  return poll && { options: poll.options.length, multiple: poll.multiple };
}

/** `onDeleted` is called for every page that contains a deleted message. */
export function messageRequests({ json }: Caller, onDeleted: () => void): MessagesApi {
  const messagesOf = (chat: string) => path`/v1/conversations/${chat}/messages`;
  const messageOf = (chat: string, id: string) => path`/v1/conversations/${chat}/messages/${id}`;
  return {
    async messages(chat, before = 0, limit = 50, signal) {
      const answer = await json('GET', messagesOf(chat) + query({ before, limit }), { signal });
      const messages = listIn<ServerMessage>(answer, 'messages');
      if (messages.some((message) => message.deleted)) onDeleted();
      return messages.filter((message) => message.kind !== 'op');
    },
    send: async (chat, id, body, replyTo, mediaId, forwarded, mentions) =>
      json('POST', messagesOf(chat), {
        body: {
          id,
          body,
          replyTo,
          mediaId,
          forwarded: forwarded || undefined,
          mentions: whenAny(mentions),
          poll: forwarded || mediaId ? undefined : pollSummary(body),
        },
      }),
    sendSealed: async (chat, id, ciphers, replyTo, mediaId, silent, forwarded, poll, signal) =>
      json('POST', messagesOf(chat), {
        body: {
          id,
          replyTo,
          mediaId,
          silent: silent || undefined,
          forwarded: forwarded || undefined,
          poll,
          ciphers: ciphers.map(({ userId, deviceId, body }) => ({
            userId,
            device: deviceId,
            body,
          })),
        },
        signal,
      }),
    edit: async (chat, id, body) => json('PATCH', messageOf(chat, id), { body: { body } }),
    deleteMessage: async (chat, id, seq) =>
      json('DELETE', messageOf(chat, id) + query({ seq: seq || undefined })),
    react: async (chat, id, emoji, on, seq, signal) =>
      json('POST', `${messageOf(chat, id)}/reactions`, {
        body: { emoji, on, seq: seq || undefined },
        signal,
      }),
    search: async (q, signal) =>
      listIn<SearchHit>(await json('GET', `/v1/search${query({ q })}`, { signal }), 'hits'),

    scheduled: async (chat, signal) =>
      listIn<ScheduledMessage>(
        await json('GET', path`/v1/conversations/${chat}/scheduled`, { signal }),
        'scheduled',
      ),
    schedule: async (chat, id, body, sendAt, replyTo, mentions) =>
      json('POST', path`/v1/conversations/${chat}/scheduled`, {
        body: { id, body, sendAt: sendAt.toISOString(), replyTo, mentions: whenAny(mentions) },
      }),
    reschedule: async (id, { body, sendAt }) =>
      json('PATCH', path`/v1/scheduled/${id}`, { body: { body, sendAt: sendAt?.toISOString() } }),
    cancelScheduled: async (id) => json('DELETE', path`/v1/scheduled/${id}`),
    sendScheduled: async (id) => json('POST', path`/v1/scheduled/${id}/send`),

    async polls(chat, ids, signal) {
      const url = `${path`/v1/conversations/${chat}/polls`}?ids=${ids.map(encodeText).join(',')}`;
      return listIn<PollState>(await json('GET', url, { signal }), 'polls');
    },
    votePoll: async (chat, id, choices) =>
      json('PUT', path`/v1/conversations/${chat}/polls/${id}/vote`, { body: { choices } }),
    closePoll: async (chat, id) => json('POST', path`/v1/conversations/${chat}/polls/${id}/close`),
  };
}
