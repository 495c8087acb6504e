/*
 * Tests what an account can hand out or take away: tokens for bots and the export of its data.
 * Each test calls a shared start function, which makes a service with room for two bot tokens and
 * signs Ani in. The service is closed when that test finishes, so no state passes from one test to
 * the next. All checks go through requests to the service, not through its inner state.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createService } from '../handler';
import { ask, messageId, signIn } from '../testClient';

async function start() {
  const service = createService({ limits: { botTokens: 2 } });
  // This hook belongs to the running test, so start has to be called from inside one. The close
  // function is passed without its object and must work without "this".
  onTestFinished(service.close);
  return { service, ani: await signIn(service, { name: 'Ani' }) };
}

test('a bot token acts as the account until it is revoked, and is not a device', async () => {
  const { service, ani } = await start();
  const { token } = await ani.get('POST /v1/me/tokens', { label: 'Office', days: 90 });
  const asBot = () => ask(service, 'GET /v1/me', undefined, { Authorization: `Bearer ${token}` });
  const listed = async () => (await ani.get('GET /v1/me/tokens')).tokens[0];
  // The exact list of keys proves two things: the token itself is not shown again, and there is no
  // lastUsed before the first use.
  expect(Object.keys(await listed())).toEqual(['id', 'label', 'created', 'expires']);
  expect((await ani.get('GET /v1/sessions')).sessions).toHaveLength(1);
  await ani.get('POST /v1/sessions/revoke-others');
  // Revoking the other sessions has just run, and the token still works.
  expect((await asBot()).body.id).toBe(ani.id);

  const { id, lastUsed } = await listed();
  expect(lastUsed).toBeDefined();
  const budi = await signIn(service, { name: 'Budi' });
  // Another account gets the same answer as for a token that doesn't exist.
  expect((await budi.ask(`DELETE /v1/me/tokens/${id}`)).status).toBe(404);
  await ani.get(`DELETE /v1/me/tokens/${id}`);
  expect((await asBot()).status).toBe(401);
});

test('making a token needs the two-step password, and room', async () => {
  const { ani } = await start();
  await ani.get('PUT /v1/me/two-step', { password: 'long enough' });
  const codes: unknown[] = [];
  // No password and a wrong one are refused first. Of the three right ones, two fill the limit and
  // the third finds no room.
  for (const password of [undefined, 'wrong one', 'long enough', 'long enough', 'long enough']) {
    const { body } = await ani.ask('POST /v1/me/tokens', { label: 'Bot', days: 0, password });
    codes.push(body.error?.code ?? 'made');
  }
  expect(codes).toEqual(['two_step_required', 'wrong_password', 'made', 'made', 'too_many_tokens']);
});

test('the export holds the own conversations, and no password', async () => {
  const { service, ani } = await start();
  const [budi, citra] = [await signIn(service, { name: 'Budi' }), await signIn(service)];
  for (const [peer, body] of [[ani, 'For Ani'] as const, [citra, 'For Citra'] as const]) {
    const { id } = await budi.get('POST /v1/conversations', {
      kind: 'direct',
      memberIds: [peer.id],
    });
    await budi.get(`POST /v1/conversations/${id}/messages`, { id: messageId(), body });
  }
  await ani.get('PUT /v1/me/two-step', { password: 'long enough' });
  const exported = await ani.get('GET /v1/me/export');
  // The array must match in length too, so Budi's chat with Citra would fail this.
  expect(exported.conversations).toMatchObject([
    { title: 'Budi', messages: [{ author: 'Budi', body: 'For Ani' }] },
  ]);
  expect(JSON.stringify(exported)).not.toContain('long enough');
});
