/*
 * Sends malformed, forbidden and unresolvable requests through a complete in-memory service and
 * compares each reply with an expected status and error code. Ani creates a group with Budi as a
 * member while Eve stays outside, so the same chat address can be tried with different rights. The
 * table runs in order against this one service, and the checks after it cover what a table row
 * can't express.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { ask, messageId, signIn } from '../testClient';

test('bad requests get the error format and the status that the client expects', async () => {
  const service = createService();
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const eve = await signIn(service, { name: 'Eve' });
  const { id } = await ani.get('POST /v1/conversations', {
    kind: 'group',
    memberIds: [budi.id],
    title: ' Arisan  RT ',
  });
  const chat = `/v1/conversations/${id}`;
  // `more` is spread last, so a case can replace the valid id or body with a bad one.
  const message = (more: object) => ({ id: messageId(), body: 'x', ...more });

  // Eve gets the same 404 as for an unknown id, so the reply doesn't tell her that the group
  // exists. `%E0%A4%A` ends in an incomplete escape, which fails while the path is decoded, before
  // any route is compared. The 4001 emoji are one code point over the limit of 4000, though they
  // take 8002 UTF-16 units.
  const cases: [who: typeof ani, address: string, body: unknown, expected: string][] = [
    [ani, 'GET /v1/nothing', undefined, '404 not_found'],
    [ani, 'GET /v1/conversations/%E0%A4%A', undefined, '400 invalid_request'],
    [ani, 'GET /v1/conversations/unknown', undefined, '404 not_found'],
    [eve, `GET ${chat}`, undefined, '404 not_found'],
    [eve, `POST ${chat}/messages`, message({}), '404 not_found'],
    [ani, `POST ${chat}/messages`, [], '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ id: 'no/id' }), '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ body: 7 }), '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ body: '😀'.repeat(4001) }), '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ mediaId: 'f1' }), '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ ciphers: [] }), '400 invalid_request'],
    [ani, `POST ${chat}/messages`, message({ kind: 'op' }), '400 invalid_op'],
    [ani, `GET ${chat}/messages?limit=-1`, undefined, '400 invalid_request'],
    [ani, `PUT ${chat}/e2ee`, { on: true }, '409 members_without_keys'],
    [budi, `PUT ${chat}/title`, { title: 'Mine' }, '403 forbidden'],
    [budi, `DELETE ${chat}`, undefined, '403 forbidden'],
    [ani, 'PATCH /v1/me', { username: 'a b' }, '400 invalid_username'],
    [ani, 'PUT /v1/me/two-step', { password: 'short' }, '400 invalid_password'],
    [ani, 'PUT /v1/me/avatar', new Uint8Array([1, 2, 3]), '415 invalid_image'],
    [ani, 'DELETE /v1/me/identity/phone', undefined, '409 identity_last'],
    [ani, 'POST /v1/invites/preview', { token: 'x'.repeat(43) }, '404 invite_invalid'],
    [ani, 'GET /v1/users/lookup?username=%40nobody', undefined, '404 not_found'],
    [ani, 'PUT /v1/keys/device', { identityDH: 'x' }, '400 invalid_request'],
  ];
  for (const [who, address, body, expected] of cases) {
    // A request that unexpectedly succeeds has no error, so it shows up as "200 undefined" beside
    // its address.
    const reply = await who.ask(address, body);
    expect(`${reply.status} ${reply.body.error?.code}`, address).toBe(expected);
  }

  // JSON cut off in the middle, sent as bytes because no object could produce it.
  const broken = new TextEncoder().encode('{"id":');
  expect((await ani.ask(`POST ${chat}/messages`, broken)).status).toBe(400);
  expect((await ask(service, 'GET /v1/me')).body.error.code).toBe('unauthorized');
  // The title lost its outer and double spaces on creation, and Budi's refused change left it
  // alone.
  expect((await ani.get(`GET ${chat}`)).conversation.title).toBe('Arisan RT');
});
