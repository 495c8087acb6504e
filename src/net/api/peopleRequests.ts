/** Requests about people: keys, invites, blocks, privacy and reports. */
import type { ChatId } from '#/base/ids';
import { isRecord } from '#/base/json';
import { checkList } from '#/model/checks/members';
import type { Caller } from '#/net/http/accountRequests';
import { listIn, member, neededIn } from '#/net/http/answers';
import { path, query } from '#/net/http/path';
import { readRefusal } from '#/net/http/refusal';
import { readAnnouncements } from '#/net/notices/announcements';
import type { InvitesApi, KeysApi, PeopleApi } from '#/net/types';
import { checkedInvite, checkedPerson, usable } from './checkedAnswers';

/**
 * Two minutes, as the export arrives as one response.
 */
const EXPORT_MS = 120_000;

export function keyRequests({ json }: Caller): KeysApi {
  return {
    publishKeys: async (keys) => json('PUT', '/v1/keys/device', { body: keys }),
    deleteKeys: async () => json('DELETE', '/v1/keys/device'),
    // Returns the number of one-time prekeys and not the whole answer.
    keyCount: async () => neededIn(await json('GET', '/v1/keys/count'), 'oneTimePrekeys'),
    userKeys: async (userId, signal) =>
      neededIn(await json('GET', path`/v1/users/${userId}/keys`, { signal }), 'devices'),
  };
}

export function inviteRequests({ json }: Caller): InvitesApi {
  // Without a chat the path leads to the user's own invites. Listing and creating both use it, so
  // a new invite lands in the list that was asked for with the same argument.
  const invitesOf = (chat?: ChatId) =>
    chat === undefined ? '/v1/me/invites' : path`/v1/conversations/${chat}/invites`;
  return {
    invites: async (chat, signal) =>
      checkList(neededIn(await json('GET', invitesOf(chat), { signal }), 'invites'), checkedInvite),
    createInvite: async (chat, options) => json('POST', invitesOf(chat), { body: options }),
    revokeInvite: async (id) => json('DELETE', path`/v1/invites/${id}`),
    // The token travels in the body, as in `acceptInvite`, which keeps it out of the request's
    // address.
    previewInvite: async (token) => json('POST', '/v1/invites/preview', { body: { token } }),
    acceptInvite: async (token) => json('POST', '/v1/invites/accept', { body: { token } }),
  };
}

function lookupQuery(text: string): string {
  if (text.startsWith('@')) return query({ username: text });
  return text.includes('@') ? query({ email: text }) : query({ phone: text });
}

export function peopleRequests({ json, run }: Caller): PeopleApi {
  return {
    async matchContacts(phones) {
      const answer = await json('POST', '/v1/users/match', { body: { phones } });
      return { users: checkList(listIn(answer, 'users'), checkedPerson) };
    },
    // An answer without a usable person is an error here, whereas `matchContacts` gives a list
    // that may be empty.
    lookup: async (text) =>
      usable(checkedPerson(await json('GET', `/v1/users/lookup${lookupQuery(text)}`))),
    async getPrivacy() {
      const policy: unknown = await json('GET', '/v1/me/privacy');
      // A save sends the whole record back, so a damaged one would reset the other settings.
      return usable(isRecord(policy) ? policy : undefined);
    },
    setPrivacy: async (policy) => json('PUT', '/v1/me/privacy', { body: policy }),
    // The list is asked for with `neededIn` and not `listIn`, since an empty result would show
    // blocked people as not blocked.
    blocked: async () =>
      checkList(neededIn<unknown[]>(await json('GET', '/v1/me/blocks'), 'blocked'), checkedPerson),
    block: async (userId) => json('PUT', path`/v1/me/blocks/${userId}`),
    unblock: async (userId) => json('DELETE', path`/v1/me/blocks/${userId}`),
    report: async (report) => json('POST', '/v1/reports', { body: report }),
    exportData: async () =>
      run(undefined, async (operation) => {
        // `withDevice` is set by hand because this request goes through `fetch` and not through
        // `json`.
        const request = { withDevice: true, timeoutMs: EXPORT_MS };
        const response = await operation.fetch('/v1/me/export', request);
        // The empty `waitsOn` names no status to wait on, unlike the upload of a history part,
        // which lists 429.
        if (!response.ok) throw await readRefusal(response, { waitsOn: [] });
        // The export is handed over as text and not parsed, so the caller gets exactly what the
        // server wrote.
        return response.text();
      }),
    // `member` may find nothing, so `readAnnouncements` receives the value unchecked and has to
    // judge it.
    announcements: async () =>
      readAnnouncements(member(await json('GET', '/v1/announcements'), 'announcements')),
  };
}
