/*
 * Drives the whole service through signed-in clients and checks what each person may see and do in
 * groups and channels, with invite links and polls, and after an account is deleted. Every test
 * starts from `group`, which builds a new service with its own accounts, so the tests share no
 * state and can run in any order. Within a test the order matters, since later steps build on
 * earlier ones. `get` yields a reply's body, while `ask` yields the whole reply, so refusals are
 * checked through `ask`.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { messageId, signIn, type TestClient } from '../testClient';

/**
 * Ani owns the chat and Citra starts outside it. Budi is a member of a group, but a channel starts
 * with Ani alone. `bodies` asks as a given person, so it shows that person's view of the history.
 */
async function group(kind = 'group') {
  const service = createService();
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const citra = await signIn(service, { name: 'Citra' });
  const memberIds = kind === 'group' ? [budi.id] : [];
  const { id } = await ani.get('POST /v1/conversations', { kind, memberIds, title: 'Arisan' });
  const chat = `/v1/conversations/${id}`;
  const bodies = async (who: TestClient) =>
    (await who.get(`GET ${chat}/messages`)).messages.map((one: { body: string }) => one.body);
  return { service, ani, budi, citra, id, chat, bodies };
}

test('newcomers see nothing from before; notices name who came and went', async () => {
  const { ani, budi, citra, chat, bodies } = await group();
  const secret = await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'secret' });
  // Budi is already a member, so naming him again must neither fail nor put him in the notice,
  // which lists only Citra.
  await ani.get(`POST ${chat}/members`, { userIds: [citra.id, budi.id] });
  const added = `added:${JSON.stringify([{ id: citra.id, name: 'Citra' }])}`;
  expect(await bodies(citra)).toEqual([added]);
  const like = { emoji: '👍', on: true };
  // Knowing the id isn't enough: to Citra, a message from before she joined doesn't exist.
  const reply = await citra.ask(`POST ${chat}/messages/${secret.id}/reactions`, like);
  expect(reply.status).toBe(404);
  expect(await bodies(budi)).toEqual(['secret', added]);

  // The same request is refused to Budi as a plain member and works once he is an admin. Even then
  // he can't remove the owner.
  expect((await budi.ask(`DELETE ${chat}/members/${citra.id}`)).status).toBe(403);
  await ani.get(`PUT ${chat}/members/${budi.id}`, { role: 'admin' });
  await budi.get(`DELETE ${chat}/members/${citra.id}`);
  expect((await budi.ask(`DELETE ${chat}/members/${ani.id}`)).status).toBe(403);
  expect((await citra.ask(`GET ${chat}`)).status).toBe(404);
  // The chat itself now answers 404 to Citra, so this route is the only one here that tells her
  // who removed her.
  expect(await citra.get(`GET ${chat}/exit`)).toMatchObject({
    body: `removed:${JSON.stringify([{ id: citra.id, name: 'Citra' }])}`,
    senderId: budi.id,
  });
  // A removed member keeps the history on the device, so the chat isn't listed as gone.
  expect(await citra.get('GET /v1/conversations/gone')).toEqual({ gone: [] });
});

test('a group outlives its owner, and ends with its last member', async () => {
  const { ani, budi, id, chat } = await group();
  // Ani is the owner, so her leaving must pass the role to Budi, the only one left.
  await ani.get(`DELETE ${chat}/members/me`);
  const { gone } = await ani.get('GET /v1/conversations/gone');
  expect(gone).toEqual([{ id, at: expect.any(String), reason: 'left' }]);
  const { conversation } = await budi.get(`GET ${chat}`);
  expect(conversation.members).toMatchObject([{ userId: budi.id, role: 'owner' }]);
  await budi.get(`POST ${chat}/members`, { userIds: [ani.id] });
  // Being added again takes the chat off Ani's list of lost ones.
  expect(await ani.get('GET /v1/conversations/gone')).toEqual({ gone: [] });
  // Only an owner may delete a chat, so this also proves that Budi's new role counts.
  await budi.get(`DELETE ${chat}`);
  expect((await ani.get('GET /v1/conversations/gone')).gone).toMatchObject([{ reason: 'deleted' }]);
  expect((await ani.get('GET /v1/conversations')).conversations).toEqual([]);
});

test('an invite link works as often as it allows, and using it again changes nothing', async () => {
  const { service, ani, budi, citra, id, chat, bodies } = await group();
  const options = { expiresInHours: 24, maxUses: 1 };
  const { token, invite } = await ani.get(`POST ${chat}/invites`, options);
  // The two members are Ani and Budi. `toEqual` ignores undefined properties, so the conversation
  // id that a non-member doesn't get needs no mention.
  expect(await citra.get('POST /v1/invites/preview', { token })).toEqual({
    kind: 'group',
    title: 'Arisan',
    inviterName: 'Ani',
    members: 2,
    channel: false,
    joined: false,
  });
  const accept = (who: TestClient) => who.ask('POST /v1/invites/accept', { token });
  expect((await accept(citra)).body).toEqual({ conversationId: id });
  // Citra has used up the link's single use, but as a member she gets the chat back before the
  // limit is checked.
  expect((await accept(citra)).body).toEqual({ conversationId: id });
  // One notice, not two: the repeated request announced nothing.
  expect(await bodies(budi)).toHaveLength(1);
  const dewi = await signIn(service, { name: 'Dewi' });
  expect((await accept(dewi)).body.error.code).toBe('invite_invalid');
  // This view was taken when the link was made, so it still shows no uses.
  expect(invite).toMatchObject({ uses: 0, maxUses: 1, creatorName: 'Ani' });

  // A link without a chat leads to its creator: accepting it opens a direct chat between Dewi and
  // Ani. Here 0 means any number of uses.
  const own = await ani.get('POST /v1/me/invites', { expiresInHours: 24, maxUses: 0 });
  const opened = await dewi.get('POST /v1/invites/accept', { token: own.token });
  const { conversation } = await dewi.get(`GET /v1/conversations/${opened.conversationId}`);
  expect(conversation.kind).toBe('direct');
});

test('a channel posts under its own name and hides its subscribers from each other', async () => {
  const { ani, budi, citra, id, chat, bodies } = await group('channel');
  await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'Edisi pertama' });
  const { token } = await ani.get(`POST ${chat}/invites`, { expiresInHours: 24, maxUses: 0 });
  for (const reader of [budi, citra]) await reader.get('POST /v1/invites/accept', { token });
  // Unlike newcomers to a group, subscribers see earlier posts, and their joining leaves no
  // notice.
  expect(await bodies(budi)).toEqual(['Edisi pertama']);
  const { conversation } = await budi.get(`GET ${chat}`);
  expect(conversation.last.senderId).toBe(id);
  // Budi sees the owner and himself, but not Citra, who has subscribed too.
  expect(conversation.members.map((one: { userId: string }) => one.userId)).toEqual([
    ani.id,
    budi.id,
  ]);
  const refused = await budi.ask(`POST ${chat}/messages`, { id: messageId(), body: 'x' });
  expect(refused.body.error.code).toBe('forbidden');
  // The owner isn't counted, so the list is Budi and Citra. Offset 1 skips Budi, and the total
  // stays 2.
  const { subscribers, total } = await ani.get(`GET ${chat}/subscribers?offset=1`);
  expect([subscribers, total]).toEqual([[{ ref: citra.id, name: 'Citra' }], 2]);
  await ani.get(`DELETE ${chat}/members/${citra.id}`);
  // The link has no limit and hasn't expired; it fails because Citra was removed, which bars her
  // from the channel.
  expect((await citra.ask('POST /v1/invites/accept', { token })).status).toBe(404);
  // A channel doesn't pass to somebody else as a group does: it ends when its owner leaves.
  await ani.get(`DELETE ${chat}/members/me`);
  expect((await budi.get('GET /v1/conversations/gone')).gone).toMatchObject([
    { reason: 'deleted' },
  ]);
});

test('a vote replaces the earlier one; a closed poll takes none', async () => {
  const { ani, budi, chat } = await group();
  const poll = messageId();
  const spec = { options: 3, multiple: false };
  await ani.get(`POST ${chat}/messages`, { id: poll, body: 'Kapan?', poll: spec });
  const vote = (choices: unknown) => budi.ask(`PUT ${chat}/polls/${poll}/vote`, { choices });
  await vote([0]);
  // Adding the votes up would give `[1, 0, 1]`; the first choice has to disappear.
  expect((await vote([2])).body).toMatchObject({ mine: [2], counts: [0, 0, 1], voters: 1 });
  // With three options the highest index is 2, so 3 is out of range. The others are two choices in
  // a single-choice poll, a choice that isn't a number, and a value that isn't a list.
  for (const wrong of [[3], [0, 1], ['a'], 1]) expect((await vote(wrong)).status).toBe(400);
  expect((await budi.ask(`POST ${chat}/polls/${poll}/close`)).status).toBe(403);
  await ani.get(`POST ${chat}/polls/${poll}/close`);
  // An empty list would withdraw the vote, and a closed poll refuses that as well.
  expect((await vote([])).body.error.code).toBe('poll_closed');
  // The unknown id is left out without an error. `canClose` is false even for Ani, since the poll
  // is closed already.
  const { polls } = await ani.get(`GET ${chat}/polls?ids=${poll},unknown`);
  expect(polls).toMatchObject([{ messageId: poll, closed: true, voters: 1, canClose: false }]);
});

test('deleting an account removes its group messages, and its direct chats for both people', async () => {
  const { ani, budi, chat, bodies } = await group();
  const direct = await ani.get('POST /v1/conversations', { kind: 'direct', memberIds: [budi.id] });
  await budi.get(`POST ${chat}/messages`, { id: messageId(), body: 'mine' });
  await budi.get('DELETE /v1/me', { password: '' });
  expect((await budi.ask('GET /v1/me')).status).toBe(401);
  // Budi's message stays as an empty entry, so the messages around it keep their places.
  expect(await bodies(ani)).toEqual([
    '',
    `left:${JSON.stringify([{ id: budi.id, name: 'Budi' }])}`,
  ]);
  expect((await ani.ask(`GET /v1/conversations/${direct.id}`)).status).toBe(404);
});
