/*
 * Runs both ways of passing on history through a complete service: a transfer between two devices
 * of one account, and a share from one group member to a newcomer. Each test signs in its own
 * people, walks through the steps in the order that the service demands, and tries wrong callers
 * in between. Expiry is tested by advancing the service's clock, not by waiting.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createService } from '../handler';
import { signIn } from '../testClient';
import { DAY_MS } from './types';

const TRANSFERS = '/v1/history-transfers';
const phone = '+628111111111';

function start() {
  // Access tokens must outlive the 14 days that a test skips, which the default of 900 seconds
  // wouldn't.
  const service = createService({ limits: { accessTokenSeconds: 30 * 86_400 } });
  onTestFinished(service.close);
  return service;
}

test('a transfer needs a second device, stays within its account and ends after a day', async () => {
  const service = start();
  const fresh = await signIn(service, { phone, device: 'fresh' });
  expect((await fresh.ask(`POST ${TRANSFERS}`)).body.error.code).toBe('no_other_device');

  // The same phone number signs in to the same account, which now has the second device that the
  // first request lacked.
  const old = await signIn(service, { phone, device: 'old' });
  const stranger = await signIn(service, { device: 'fresh' });
  const path = `${TRANSFERS}/${(await fresh.get(`POST ${TRANSFERS}`)).id}`;
  // The asking device can't answer its own request. The stranger uses the same device id under
  // another account, which mustn't help either.
  for (const other of [fresh, stranger]) {
    expect((await other.ask(`POST ${path}/take`)).status).toBe(404);
  }
  await old.get(`POST ${path}/take`);
  await old.get(`PUT ${path}/parts/0`, Uint8Array.of(7));
  // Only one part is stored, so announcing two fails and leaves the transfer uploading for the
  // correct call below.
  expect((await old.ask(`POST ${path}/ready`, { parts: 2 })).status).toBe(400);
  await old.get(`POST ${path}/ready`, { parts: 1 });
  expect((await stranger.ask(`GET ${path}/parts/0`)).status).toBe(404);
  expect(await fresh.get(`GET ${path}/parts/0`)).toEqual(Uint8Array.of(7));

  await service.clock.advance(DAY_MS);
  expect(await fresh.get(`GET ${TRANSFERS}`)).toEqual({ transfers: [] });
});

test('a share waits a day for its recipient alone, who stays new for two weeks', async () => {
  const service = start();
  const [ani, budi] = [await signIn(service), await signIn(service)];
  const group = await ani.get('POST /v1/conversations', {
    kind: 'group',
    title: 'G',
    memberIds: [],
  });
  const path = `/v1/conversations/${group.id}`;
  await ani.get(`POST ${path}/messages`, { id: 'm1', body: 'hi' });
  await ani.get(`POST ${path}/members`, { userIds: [budi.id] });
  const keys = [{ deviceId: budi.device, body: 'sealed' }];
  const share = () =>
    ani.ask(`POST ${path}/history-shares`, { to: budi.id, count: 1, payload: 'AAAA', keys });
  // Refused because the group hasn't switched history sharing on yet, which leaves no candidates.
  expect((await share()).status).toBe(403);

  await ani.get(`PUT ${path}/history-share`, { on: true });
  await share();
  const [{ id }] = (await budi.get('GET /v1/history-shares')).shares;
  // Even the member who made the share can't read it back.
  expect((await ani.ask(`GET /v1/history-shares/${id}`)).status).toBe(404);
  expect(await budi.get(`GET /v1/history-shares/${id}`)).toMatchObject({ key: 'sealed' });
  await service.clock.advance(DAY_MS);
  expect((await budi.ask(`GET /v1/history-shares/${id}`)).status).toBe(404);
  // With the day above this makes 14 days, and a member exactly that old no longer counts as new.
  await service.clock.advance(13 * DAY_MS);
  expect((await share()).status).toBe(403);
});
