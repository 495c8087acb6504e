/*
 * Runs the webhook and bot routes through a service whose limits are all 1, so that a second
 * creation already shows the refusal. Each test builds its own group, with Ani as admin and Budi
 * as plain member, and then follows an integration or bot from creation to removal. Most steps
 * depend on the state that the previous ones left, so their order matters.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { ask, messageId, signIn } from '../testClient';

async function group() {
  const service = createService({ limits: { integrations: 1, bots: 1, outgoingHooks: 1 } });
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const { id } = await ani.get('POST /v1/conversations', {
    kind: 'group',
    memberIds: [budi.id],
    title: 'Builds',
  });
  return { service, ani, budi, id, chat: `/v1/conversations/${id}` };
}

test('only admins manage incoming webhooks, and never in an encrypted group', async () => {
  const { service, ani, budi, id, chat } = await group();
  // Ani is the default caller; passing Budi tests the same request from a member without admin
  // rights.
  const create = (who = ani) => who.ask(`POST ${chat}/integrations`, { name: 'CI' });
  expect((await create(budi)).status).toBe(403);
  const { integration, path } = (await create()).body;
  expect((await create()).status).toBe(409);
  // Listing needs membership, not admin rights. The exact match also proves that the secret isn't
  // in the view.
  expect(await budi.get(`GET ${chat}/integrations`)).toEqual({
    integrations: [{ id: integration.id, name: 'CI' }],
  });
  expect((await budi.ask(`DELETE /v1/integrations/${integration.id}`)).status).toBe(403);
  // A 400 rather than a 404 shows that the path was recognised and only the blank text was
  // refused.
  expect((await ask(service, `POST ${path}`, { text: ' ' })).status).toBe(400);

  // Removing the sender like any other member is enough to disable the path, without revoking the
  // integration.
  await ani.get(`DELETE ${chat}/members/${integration.id}`);
  expect((await ask(service, `POST ${path}`, { text: 'Hi' })).status).toBe(404);
  // Set directly in the state, since the group was created unencrypted. Encryption is checked
  // before the limit.
  service.state.chats.get(id)!.e2ee = true;
  expect(await create()).toMatchObject({
    status: 400,
    body: { error: { code: 'invalid_request' } },
  });
});

test('a bot writes with its newest token, and its messages outlive it', async () => {
  const { service, ani, budi, id, chat } = await group();
  const bot = await ani.get('POST /v1/bots', { name: 'Helper' });
  const write = async (token: string) => {
    const message = { id: messageId(), body: 'Beep' };
    return (
      await ask(service, `POST ${chat}/messages`, message, { Authorization: `Bearer ${token}` })
    ).status;
  };
  expect((await ani.ask('POST /v1/bots', { name: 'Second' })).status).toBe(409);
  // Someone else's bot looks the same as one that doesn't exist.
  expect((await budi.ask(`POST /v1/bots/${bot.id}/token`)).status).toBe(404);
  // The token is valid, but the bot isn't in the group yet.
  expect(await write(bot.token)).toBe(404);
  await ani.get(`POST /v1/bots/${bot.id}/chats`, { conversationId: id });
  const { token } = await ani.get(`POST /v1/bots/${bot.id}/token`);
  // Renewal ended the first session, so the old token gets 401 and the message is written once,
  // with the new one.
  expect([await write(bot.token), await write(token)]).toEqual([401, 200]);
  await ani.get(`DELETE /v1/bots/${bot.id}`);
  expect(await write(token)).toBe(401);
  expect((await budi.get(`GET ${chat}/messages`)).messages).toContainEqual(
    expect.objectContaining({ body: 'Beep' }),
  );
});

test('an outgoing webhook needs a usable address and an own bot', async () => {
  const { ani, chat } = await group();
  const bot = await ani.get('POST /v1/bots', { name: 'Relay' });
  const create = async (url: string, relayBotId = bot.id) =>
    (await ani.ask(`POST ${chat}/webhooks`, { name: 'Archive', url, relayBotId })).status;
  for (const url of [
    'nonsense',
    'ftp://127.0.0.1/',
    'http://me@127.0.0.1/',
    'http://169.254.169.254/',
  ]) {
    expect(await create(url), url).toBe(400);
  }
  const url = 'http://127.0.0.1:9/hook';
  // The calls run one after another: the unknown bot is refused without using up the limit, the
  // next call takes the single place, and the last exceeds it.
  expect([await create(url, 'nobody'), await create(url), await create(url)]).toEqual([
    404, 200, 409,
  ]);
  // Removing the relay bot also removes the webhook that depends on it.
  await ani.get(`DELETE /v1/bots/${bot.id}`);
  expect(await ani.get(`GET ${chat}/webhooks`)).toEqual({ webhooks: [] });
});
