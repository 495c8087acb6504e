/** Spaces: their members, the groups linked to them, their operations and public forms. */
import { checkedMessages } from '#/model/checks/messages';
import type { ServerMessage } from '#/model/records';
import type { Caller } from '#/net/http/accountRequests';
import { listIn, member } from '#/net/http/answers';
import { path, query } from '#/net/http/path';
import type {
  ExcludedMember,
  GroupSpace,
  PublicForm,
  PublicFormResponse,
  SpaceLink,
  SpaceMember,
  SpacesApi,
} from '#/net/types';

/**
 * Sends the app's calls about spaces through the caller's `json` and hands back the answers, with
 * lists taken out of their named field by `listIn`. Reading and adding share one path builder for
 * members and another for log entries, so both sides stay on the same address. Nothing is kept
 * between calls. Only `spaceEntries` may need several requests, because the log it walks also
 * holds messages that aren't operations. `groupDashboards` is left out of the return type, so
 * whoever builds a full `SpacesApi` has to add it.
 */
export function spaceRequests({ json }: Caller): Omit<SpacesApi, 'groupDashboards'> {
  const membersOf = (space: string) => path`/v1/spaces/${space}/members`;
  const entriesOf = (space: string) => path`/v1/conversations/${space}/messages`;
  return {
    createSpace: async (title, type) => json('POST', '/v1/spaces', { body: { title, type } }),
    renameSpace: async (space, title, signal) =>
      json('PUT', path`/v1/spaces/${space}`, { body: { title }, signal }),
    deleteSpace: async (space) => json('DELETE', path`/v1/spaces/${space}`),
    spaceMembers: async (space) =>
      listIn<SpaceMember>(await json('GET', membersOf(space)), 'members'),
    // Makes the same request as `spaceMembers`, but keeps two more fields of the answer. A missing
    // `noRoom` counts as 0.
    async spaceRoster(space) {
      const answer = await json('GET', membersOf(space));
      return {
        members: listIn<SpaceMember>(answer, 'members'),
        excluded: listIn<ExcludedMember>(answer, 'excluded'),
        noRoom: member<number>(answer, 'noRoom') ?? 0,
      };
    },
    addSpaceMembers: async (space, userIds, role = 'editor') =>
      json('POST', membersOf(space), { body: { userIds, role } }),
    setSpaceRole: async (space, userId, role) =>
      json('PUT', path`/v1/spaces/${space}/members/${userId}`, { body: { role } }),
    // `me` stands in for the user id in the path, so leaving out the argument removes the caller.
    removeSpaceMember: async (space, userId = 'me') =>
      json('DELETE', path`/v1/spaces/${space}/members/${userId}`),
    spaceLinks: async (space) =>
      listIn<SpaceLink>(await json('GET', path`/v1/spaces/${space}/links`), 'links'),
    linkSpace: async (space, groupId, memberRole) =>
      json('POST', path`/v1/spaces/${space}/links`, { body: { groupId, memberRole } }),
    unlinkSpace: async (space, group) => json('DELETE', path`/v1/spaces/${space}/links/${group}`),
    followGroup: async (space, userId) =>
      json('DELETE', path`/v1/spaces/${space}/overrides/${userId}`),
    groupSpaces: async (group) =>
      listIn<GroupSpace>(await json('GET', path`/v1/conversations/${group}/spaces`), 'spaces'),

    // Whole pages are added, so the result can be longer than `limit`: with a limit of 100, a page
    // with 60 ops followed by one with 100 gives 160.
    async spaceEntries(space, after = 0, limit = 100, signal) {
      // Callers take a short list for the end of the log, so other messages must not shorten it.
      const ops: ServerMessage[] = [];
      for (let cursor = after; ; ) {
        const url = entriesOf(space) + query({ after: cursor, limit });
        const page = listIn(await json('GET', url, { signal }), 'messages');
        const messages = checkedMessages(page, space);
        ops.push(...messages.filter(({ kind }) => kind === 'op'));
        // Messages of other kinds move the cursor too: a full page with seq 1 to 100 and no op
        // still leads on to 100. Including `cursor` keeps the maximum finite when there are no
        // messages.
        const top = Math.max(cursor, ...messages.map(({ seq }) => seq));
        // The end of the log shows in the page as it was answered, before filtering. The last
        // condition stops a full page that brings no higher seq from being requested forever.
        if (page.length < limit || ops.length >= limit || !(top > cursor)) return ops;
        cursor = top;
      }
    },
    // `spaceEntries` keeps only the kind `op`, so an entry sent with another kind would not come
    // back from it.
    sendEntry: async (space, id, body, signal) =>
      json('POST', entriesOf(space), { body: { id, kind: 'op', body }, signal }),

    publishForm: async (space, form, options) =>
      json('POST', path`/v1/spaces/${space}/forms/${form}/public`, { body: options }),
    publicForms: async (space) =>
      listIn<PublicForm>(await json('GET', path`/v1/spaces/${space}/public-forms`), 'forms'),
    setPublicFormClosed: async (token, closed) =>
      json('PUT', path`/v1/public-forms/${token}`, { body: { closed } }),
    revokePublicForm: async (token) => json('DELETE', path`/v1/public-forms/${token}`),
    publicFormResponses: async (token) =>
      listIn<PublicFormResponse>(
        await json('GET', path`/v1/public-forms/${token}/responses`),
        'responses',
      ),
  };
}
