/*
 * Tests signing in and staying signed in from the client's side: codes by email or phone, refresh
 * tokens, the two-step password, ending a session, and the keys of a device. Each test makes its
 * own service and moves its clock forward by hand, so that a limit can be checked at the exact
 * second it takes effect. Control requests make the service lose an answer or change a limit.
 * Several tests depend on the order of their requests, since a single use of a token or key
 * changes what the next request may do.
 */
import { beforeEach, expect, test } from 'vitest';
import { freezeDate } from '#test/freezeDate';
import { createService } from '../handler';
import { ask, signIn } from '../testClient';

beforeEach(freezeDate);

test('a code is good for five minutes and a few tries', async () => {
  const service = createService();
  const email = 'Ani@Example.com ';
  const verify = async (code: string) =>
    (await ask(service, 'POST /v1/auth/verify', { email, code })).body.error?.code;
  // Nothing has been requested yet, so even the code that works later is refused.
  expect(await verify('123456')).toBe('invalid_code');
  await ask(service, 'POST /v1/auth/otp', { email });
  // After exactly 300 seconds the code is already too old.
  await service.clock.advance(300_000);
  expect(await verify('123456')).toBe('invalid_code');
  await ask(service, 'POST /v1/auth/otp', { email });
  // Five wrong tries use the code up, so the right one is refused after them. Requesting a new
  // code starts the count again.
  for (let tries = 0; tries < 5; tries++) expect(await verify('000000')).toBe('invalid_code');
  expect(await verify('123456')).toBe('rate_limited');
  await ask(service, 'POST /v1/auth/otp', { email });
  expect(await verify('123456')).toBeUndefined();
});

test('a lost refresh answer signs nobody out; a replaced token does', async () => {
  const service = createService();
  const ani = await signIn(service);
  const refresh = (refreshToken: string) => ask(service, 'POST /v1/auth/refresh', { refreshToken });
  const old = ani.tokens.refreshToken;
  // The service does exchange the token, but the client sees a network error and still holds only
  // the old one.
  await service.control('/fault', { path: '/v1/auth/refresh', times: 1, lose: true });
  await expect(refresh(old)).rejects.toThrow(TypeError);
  const again = await refresh(old);
  expect(again.status).toBe(200);

  // The new access token lives 900 seconds. Its first use, at 899, is also what ends the old
  // refresh token; one second later it has expired itself.
  await service.clock.advance(899_000);
  ani.tokens = again.body;
  expect((await ani.ask('GET /v1/me')).status).toBe(200);
  expect((await refresh(old)).status).toBe(401);
  await service.clock.advance(1000);
  expect((await ani.ask('GET /v1/me')).status).toBe(401);
});

test('only the use of the new tokens ends the old ones', async () => {
  const service = createService();
  const ani = await signIn(service);
  const refresh = ({ refreshToken }: typeof ani.tokens) =>
    ask(service, 'POST /v1/auth/refresh', { refreshToken });
  // Ani now holds the second pair. The next refresh makes a third one, which she never receives.
  ani.tokens = (await refresh(ani.tokens)).body;
  await service.control('/fault', { path: '/v1/auth/refresh', times: 1, lose: true });
  await expect(refresh(ani.tokens)).rejects.toThrow(TypeError);
  // The lost answer held the newest pair, so this is the first use of the pair before it.
  await ani.get('GET /v1/me');
  // The access token just used came from the second pair, not the newest, so the second refresh
  // token had to stay valid.
  expect((await refresh(ani.tokens)).status).toBe(200);
});

test('two-step: the password is locked after five wrong ones, the right one included', async () => {
  const service = createService();
  const phone = '+628119999999';
  const ani = await signIn(service, { phone });
  await ani.get('PUT /v1/me/two-step', { password: 'kopi susu' });
  await ask(service, 'POST /v1/auth/otp', { phone });
  const first = await ask(service, 'POST /v1/auth/verify', { phone, code: '123456' });
  // An exact match: with two-step on, the code earns a ticket and no tokens yet.
  expect(first.body).toEqual({ twoStep: true, ticket: expect.any(String) });
  const { ticket } = first.body;
  const answer = async (password: string) =>
    (await ask(service, 'POST /v1/auth/two-step', { ticket, password })).body;
  const codes = [];
  for (let tries = 0; tries < 5; tries++) codes.push((await answer('teh')).error.code);
  // The fifth wrong answer reports the lock itself, so only four say that the password is wrong.
  expect(codes).toEqual([...Array(4).fill('wrong_password'), 'two_step_locked']);
  expect((await answer('kopi susu')).error.code).toBe('two_step_locked');
  // With a lock of 60 seconds, the 900 that follow outlast it, so the last answer shows the
  // ticket's own expiry.
  await service.control('/limits', { passwordLockSeconds: 60 });
  await service.clock.advance(900_000);
  expect((await answer('kopi susu')).error.code).toBe('ticket_expired');
});

test('signing a device out ends its tokens, its stream and its keys', async () => {
  const service = createService();
  const phone = '+628118888888';
  const old = await signIn(service, { phone, device: 'dOld' });
  // The same phone number, so this is a second device of the same account.
  const now = await signIn(service, { phone, device: 'dNow' });
  // Only the old device publishes keys. The empty list near the end therefore shows that they went
  // with it.
  await old.get('PUT /v1/keys/device', keys('old', 1));
  const stream = await old.events();
  // Takes the first event off the stream, so that the next one read is the goodbye.
  await stream.next();
  const { sessions } = await now.get('GET /v1/sessions');
  const other = sessions.find((one: { current: boolean }) => !one.current);
  await now.get(`DELETE /v1/sessions/${other.id}`);
  // The undefined after the goodbye means that the stream has ended.
  expect([await stream.next(), await stream.next()]).toEqual([{ name: 'bye' }, undefined]);
  expect((await old.ask('GET /v1/me')).status).toBe(401);
  expect(await now.get(`GET /v1/users/${now.id}/keys`)).toEqual({ devices: [] });
  expect((await now.ask(`DELETE /v1/sessions/${other.id}`)).status).toBe(404);
});

test('a one-time prekey is given once, also when it was published twice', async () => {
  const service = createService();
  const ani = await signIn(service);
  const bundle = keys('ani', 2);
  await ani.get('PUT /v1/keys/device', bundle);
  const take = async () => (await ani.get(`GET /v1/users/${ani.id}/keys`)).devices[0];
  expect((await take()).oneTimePrekey).toEqual({ id: 1, pub: 'ani-1' });
  // Key 1 has been given out, so publishing the same bundle again must not bring it back: one of
  // the two is left.
  await ani.get('PUT /v1/keys/device', bundle);
  expect(await ani.get('GET /v1/keys/count')).toEqual({ oneTimePrekeys: 1 });
  expect((await take()).oneTimePrekey).toEqual({ id: 2, pub: 'ani-2' });
  // When the keys run out, the device is still listed, just without a one-time key.
  expect(await take()).not.toHaveProperty('oneTimePrekey');
  // This bundle repeats the ids 1 and 2, but has another identity and other public parts, so all
  // three keys count as new.
  await ani.get('PUT /v1/keys/device', keys('new', 3));
  expect(await ani.get('GET /v1/keys/count')).toEqual({ oneTimePrekeys: 3 });
});

/**
 * Builds a bundle of readable strings in place of real keys: a name of "ani" and a count of 2 give
 * the one-time keys "ani-1" and "ani-2", with the ids 1 and 2.
 */
function keys(name: string, count: number) {
  return {
    identityDH: name,
    identitySig: `${name}-sig`,
    signedPrekey: { id: 1, pub: `${name}-spk`, sig: 's' },
    oneTimePrekeys: Array.from({ length: count }, (_, n) => ({
      id: n + 1,
      pub: `${name}-${n + 1}`,
    })),
  };
}
