/*
 * Checks message retention and scheduled sending by advancing the service's clock instead of
 * waiting. Each test starts from a new direct chat between two users and mostly judges the result
 * by the messages that Budi can read. The system date is frozen before each test, so exact times
 * can be compared. After long jumps the users must renew their tokens before they send another
 * request.
 */
import { beforeEach, expect, test } from 'vitest';
import { freezeDate } from '#test/freezeDate';
import { createService } from '../handler';
import { messageId, signIn } from '../testClient';

beforeEach(freezeDate);

const day = 86_400_000;

async function chatOfTwo() {
  const service = createService();
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const { id } = await ani.get('POST /v1/conversations', { kind: 'direct', memberIds: [budi.id] });
  const chat = `/v1/conversations/${id}`;
  const bodies = async () =>
    (await budi.get(`GET ${chat}/messages`)).messages.map((one: { body: string }) => one.body);
  // Access tokens expire during a jump of half a day or more. The new pair replaces the old one in
  // `tokens`, for the requests that follow.
  const signInAgain = async () => {
    for (const one of [ani, budi]) {
      const { refreshToken } = one.tokens;
      one.tokens = await one.get('POST /v1/auth/refresh', { refreshToken });
    }
  };
  return { service, ani, budi, chat, bodies, signInAgain };
}

test('the shorter retention of two people applies, also to undelivered messages', async () => {
  const { service, ani, budi, chat, bodies, signInAgain } = await chatOfTwo();
  await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'old' });
  await ani.get(`PUT ${chat}/settings`, { retention: 7 * 86_400, storage: null });
  await budi.get(`PUT ${chat}/settings`, { retention: 86_400, storage: null });
  // Each retention change adds an entry to the history with its length in seconds: 7 * 86,400 =
  // 604,800.
  expect(await bodies()).toEqual(['old', 'retention:604800', 'retention:86400']);
  // Ani's own choice stays at 604,800, while the effective value is the smaller one, Budi's
  // 86,400.
  expect((await ani.get(`GET ${chat}`)).conversation.settings).toEqual({
    retention: 604_800,
    storage: null,
    ownRetention: 604_800,
    effective: { retention: 86_400, storage: 'server' },
  });

  await service.clock.advance(day / 2);
  await signInAgain();
  await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'young' });
  // Read after 'young' is sent, so a higher `rev` later can only come from the expiry.
  const { rev } = (await ani.get(`GET ${chat}`)).conversation;
  await service.clock.advance(day / 2);
  await signInAgain();
  // The first three entries are now a full day old and gone; 'young' is only half a day old.
  expect(await bodies()).toEqual(['young']);
  const after = (await ani.get(`GET ${chat}`)).conversation;
  expect(after.rev).toBeGreaterThan(rev);
  // Three entries and 'young' make 4. Expiry doesn't lower the last number.
  expect(after.lastSeq).toBe(4);
});

test('a scheduled message is sent on time with its own id, or records why it was not', async () => {
  const { service, ani, budi, chat, bodies, signInAgain } = await chatOfTwo();
  const at = (ms: number) => new Date(service.clock.now() + ms).toISOString();
  const entry = { id: messageId(), body: 'Selamat pagi', sendAt: at(60_000) };
  const made = await ani.get(`POST ${chat}/scheduled`, entry);
  // The same id returns the existing entry, so a client can safely repeat the request.
  expect(await ani.get(`POST ${chat}/scheduled`, entry)).toEqual(made);
  expect(
    (await ani.ask(`POST ${chat}/scheduled`, { ...entry, id: 'x', sendAt: at(-1) })).status,
  ).toBe(400);
  await service.clock.advance(59_000);
  expect(await bodies()).toEqual([]);
  // 59 s and 1 s add up to exactly 60 s: a message is due at its time, not after it.
  await service.clock.advance(1000);
  expect(await bodies()).toEqual(['Selamat pagi']);
  expect((await budi.get(`GET ${chat}`)).conversation.last.id).toBe(entry.id);
  // Once the message is sent, neither a repeated request nor a forced send may add a second one.
  expect(await ani.get(`POST ${chat}/scheduled`, entry)).toMatchObject({ id: entry.id });
  await ani.get(`POST /v1/scheduled/${entry.id}/send`);
  expect(await bodies()).toHaveLength(1);

  const blocked = { id: messageId(), body: 'later', sendAt: at(60_000) };
  await ani.get(`POST ${chat}/scheduled`, blocked);
  // The block comes after scheduling, so it can only be noticed when the message falls due. The
  // entry then stays listed with its reason.
  await ani.get(`PUT /v1/me/blocks/${budi.id}`);
  await service.clock.advance(60_000);
  const listed = async () => (await ani.get(`GET ${chat}/scheduled`)).scheduled;
  expect(await listed()).toMatchObject([{ id: blocked.id, failed: 'blocked' }]);
  expect((await ani.get(`GET ${chat}`)).conversation).toMatchObject({ scheduleFailed: true });

  await ani.get(`DELETE /v1/me/blocks/${budi.id}`);
  // A new time clears the failure and plans the message again.
  await ani.get(`PATCH /v1/scheduled/${blocked.id}`, { sendAt: at(365 * day) });
  expect(await listed()).toEqual([expect.not.objectContaining({ failed: expect.anything() })]);
  await service.clock.advance(365 * day);
  await signInAgain();
  expect(await bodies()).toEqual(['Selamat pagi', 'later']);
});
