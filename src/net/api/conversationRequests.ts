/**
 * Requests for conversations: the list, settings, members, read marks and chats that the user has
 * lost.
 */

import { ApiError } from '#/base/errors';
import { checkedConversation, checkedConversations } from '#/model/checks/conversations';
import { checkList } from '#/model/checks/members';
import type { Conversation } from '#/model/records';
import type { Caller, Memo } from '#/net/http/accountRequests';
import { listIn, member } from '#/net/http/answers';
import { AVATAR_MS, readAvatarId } from '#/net/http/avatarUpload';
import { path, query } from '#/net/http/path';
import type { ConversationsApi } from '#/net/types';
import { checkedChange, checkedExit, checkedLoss, usable } from './checkedAnswers';

/** The cached result of the last list request. It is cleared when the account ends. */
export interface ListMemory {
  /**
   * `list` passes this object to `json` with each request, so it has to live as long as the list
   * it belongs to.
   */
  memo: Memo;
  /** The conversations as received, and as checked. */
  received?: unknown[];
  /**
   * Besides being what the next unchanged answer returns, this is the source from which
   * `checkedList` restores conversations that had no usable record.
   */
  list: Conversation[];
  canCreateChannels: boolean;
}

/**
 * Builds a new object on each call, so two memories never share a memo or a list. `list` changes
 * its memory in place, and a shared constant would carry one account's conversations into the
 * next.
 */
export const emptyListMemory = (): ListMemory => ({
  memo: { keepsOld: true },
  list: [],
  canCreateChannels: false,
});

/**
 * A conversation without its id could be any that is missing from the list, and a missing one counts
 * as lost. So all that are missing stay as they were.
 */
function checkedList(received: readonly unknown[], before: readonly Conversation[]) {
  // The check gives back only usable records, so a length that differs from `received` is the sign
  // that something was left out.
  const list = checkedConversations(received);
  // With every record usable, a conversation that is absent is really gone, and nothing from
  // `before` may be kept.
  if (list.length === received.length) return list;
  const ids = new Set(list.map(({ id }) => id));
  // Example: three records arrive, one is unusable, and the ids 1 and 2 remain. If `before` held
  // 1, 2, 3 and 4, the result is 1, 2, 3 and 4, with the old records of 3 and 4 at the end. If 4
  // was really lost, it stays until an answer arrives in which every record is usable.
  return [...list, ...before.filter(({ id }) => !ids.has(id))];
}

/**
 * `memory` is a function and not an object, so each call asks for the memory that is current at
 * that moment.
 */
export function conversationRequests(
  { json, run }: Caller,
  memory: () => ListMemory,
): ConversationsApi {
  return {
    async list(signal) {
      // Taken once, before the request. The result goes into the memory that the request started
      // with, even if `memory()` gives another one by the time the answer arrives.
      const memo = memory();
      const answer = await json('GET', '/v1/conversations', { signal, memo: memo.memo });
      memo.canCreateChannels = Boolean(member(answer, 'canCreateChannels'));
      const received = listIn(answer, 'conversations');
      // Compares identity, not content. When the same array comes back, the checked list is kept
      // as it is, so callers get the same `list` object and can tell cheaply that nothing changed.
      if (received !== memo.received) memo.list = checkedList(received, memo.list);
      // Must follow the comparison above, which needs the array of the previous answer.
      memo.received = received;
      return memo.list;
    },
    canCreateChannels: () => memory().canCreateChannels,
    async conversation(chat, signal) {
      try {
        const answer = await json('GET', path`/v1/conversations/${chat}`, { signal });
        // An answer without a `conversation` member becomes null here and is returned as such,
        // without passing through `usable`.
        const received = member<object>(answer, 'conversation') ?? null;
        // An unusable record is an error, because null means that the user has lost the chat.
        return received && usable(checkedConversation({ id: chat, ...received }));
      } catch (error) {
        // Only these two refusals mean that the chat is out of reach for the user. Other errors,
        // including the one that `usable` throws, go on to the caller, so a failed request isn't
        // mistaken for a lost chat.
        if (error instanceof ApiError && [403, 404].includes(error.status)) return null;
        throw error;
      }
    },
    create: async (kind, memberIds, title = '') =>
      usable(
        checkedConversation(
          await json('POST', '/v1/conversations', { body: { kind, memberIds, title } }),
        ),
      ),
    subscribers: async (chat, offset = 0) =>
      json('GET', path`/v1/conversations/${chat}/subscribers` + query({ offset })),
    addMembers: async (chat, userIds) =>
      json('POST', path`/v1/conversations/${chat}/members`, { body: { userIds } }),
    // Without a `userId` the path names `me`, which is how the user leaves a chat.
    removeMember: async (chat, userId = 'me') =>
      json('DELETE', path`/v1/conversations/${chat}/members/${userId}`),
    setRole: async (chat, userId, role) =>
      json('PUT', path`/v1/conversations/${chat}/members/${userId}`, { body: { role } }),
    rename: async (chat, title, signal) =>
      json('PUT', path`/v1/conversations/${chat}/title`, { body: { title }, signal }),
    setAbout: async (chat, about, signal) =>
      json('PUT', path`/v1/conversations/${chat}/about`, { body: { about }, signal }),
    // Uses `run` and `fetch` where the other requests use `json`, because the body is the raw
    // image with its own content type.
    setChatAvatar: async (chat, bytes, type) =>
      run(undefined, async (operation) => {
        const response = await operation.fetch(path`/v1/conversations/${chat}/avatar`, {
          method: 'PUT',
          headers: { 'Content-Type': type },
          body: bytes as BodyInit,
          timeoutMs: AVATAR_MS,
        });
        return readAvatarId(response);
      }),
    removeChatAvatar: async (chat) => json('DELETE', path`/v1/conversations/${chat}/avatar`),
    pinChat: async (chat, pinned) =>
      json('PUT', path`/v1/conversations/${chat}/chat-pin`, { body: { pinned } }),
    archiveChat: async (chat, archived) =>
      json('PUT', path`/v1/conversations/${chat}/archive`, { body: { archived } }),
    hideChat: async (chat) => json('PUT', path`/v1/conversations/${chat}/hide`),
    mute: async (chat, muted) =>
      json('PUT', path`/v1/conversations/${chat}/mute`, { body: { muted } }),
    clearAll: async (chat) => json('POST', path`/v1/conversations/${chat}/clear`),
    deleteGroup: async (chat) => json('DELETE', path`/v1/conversations/${chat}`),
    // Unlike the requests that only change a setting, this one needs a record back: an answer that
    // is no record makes `usable` throw.
    exit: async (chat, signal) =>
      usable(checkedExit(await json('GET', path`/v1/conversations/${chat}/exit`, { signal }))),
    async gone() {
      const answer = await json('GET', '/v1/conversations/gone');
      // `json` can give undefined instead of an answer, and that counts as no losses. In a real
      // answer, `checkedLoss` accepts only entries that have an id, a time and a reason.
      return answer === undefined ? [] : checkList(listIn(answer, 'gone'), checkedLoss);
    },
    // Sends only `on: true`; this API offers no call that turns it off.
    setE2EE: async (chat) =>
      json('PUT', path`/v1/conversations/${chat}/e2ee`, { body: { on: true } }),
    protectConversation: async (chat, on) =>
      json('PUT', path`/v1/conversations/${chat}/protect`, { body: { on } }),
    setSettings: async (chat, retention, storage) =>
      json('PUT', path`/v1/conversations/${chat}/settings`, { body: { retention, storage } }),
    setHistoryShare: async (chat, on) =>
      json('PUT', path`/v1/conversations/${chat}/history-share`, { body: { on } }),
    typing: async (chat, on) =>
      json('POST', path`/v1/conversations/${chat}/typing`, { body: { on } }),
    read: async (chat, seq, signal) =>
      json('POST', path`/v1/conversations/${chat}/read`, { body: { seq }, signal }),
    // Shares its path with `ackChanges`. The member in the body tells the two apart: `seq` here,
    // `changes` there.
    ack: async (chat, seq) => json('POST', path`/v1/conversations/${chat}/ack`, { body: { seq } }),
    async changes(chat, signal) {
      const answer = await json('GET', path`/v1/conversations/${chat}/changes`, { signal });
      // `upto` comes from the answer itself and not from the checked changes, so it stays the same
      // when an entry fails its check. Without one it is 0.
      return {
        changes: checkList(listIn(answer, 'changes'), checkedChange),
        upto: member<number>(answer, 'upto') ?? 0,
      };
    },
    // Acknowledges changes and leaves out `seq`, so the body says nothing about messages.
    ackChanges: async (chat, changes) =>
      json('POST', path`/v1/conversations/${chat}/ack`, { body: { changes } }),
    pin: async (chat, messageId) =>
      json('PUT', path`/v1/conversations/${chat}/pin`, { body: { messageId } }),
  };
}
