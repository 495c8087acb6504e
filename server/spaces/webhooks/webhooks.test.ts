/*
 * Drives the inbound webhooks of a module and of a cash book through requests to a whole service.
 * Each test gets a fresh service, a signed-in client and a seeded ledger space through shared
 * variables. That client prepares settings and reads results, while events are posted with the
 * webhook's key. Batches are judged in order, so an expected reason can depend on the payloads
 * before it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createAccount } from '#/spaces/core/ops/builders';
import { replaySpace } from '#/spaces/core/replay/applySpace';
import { seedSpace } from '#test/spaceSeed';
import { createService, type Service } from '../../handler';
import { ask, type Json, signIn, type TestClient } from '../../testClient';

let service: Service;
let ani: TestClient;
let spaceId: string;
/**
 * Made once, so both tests seed the same ids. The order matters: the cash-book test unpacks them
 * as till, bank and dollars, and needs only the last in another currency.
 */
const accounts = ['IDR', 'IDR', 'USD'].map((currency) =>
  createAccount({ name: 'Till', kind: 'cash', currency }),
);

beforeEach(async () => {
  service = createService();
  ani = await signIn(service, { name: 'Ani' });
  spaceId = await seedSpace(ani, { type: 'ledger', ops: accounts });
});
afterEach(() => service.close());

/**
 * Goes around the signed-in client because the bearer here is the webhook key, not an access
 * token.
 */
const post = (path: string, key: string, body: unknown) =>
  ask(service, `POST ${path}`, body, { Authorization: `Bearer ${key}` });

/** Sends the payloads as one batch and compares the reasons. */
async function expectReasons(path: string, key: string, cases: [unknown, string][]) {
  const { body } = await post(
    `${path}/batch`,
    key,
    cases.map(([payload]) => payload),
  );
  expect(body.map(({ reason }: Json) => reason)).toEqual(cases.map(([, reason]) => reason));
}

test('a module takes each event once, and only with the current key', async () => {
  const modules = `/v1/spaces/${spaceId}/modules`;
  const { id } = await ani.get(`POST ${modules}`, {
    kind: 'form',
    catalogId: 'daily-sales-2',
    title: 'Sales',
    prompt: '?',
  });
  const address = `/v1/space-module-webhooks/${id}`;
  const old = await ani.get(`POST ${modules}/${id}/webhook-key`);
  const { key } = await ani.get(`POST ${modules}/${id}/webhook-key`);
  const event = { eventId: 'a', answers: { revenue: 12.5, channel: 'Shop' } };
  expect((await post(address, old.key, event)).status).toBe(401);

  // The first payload must be stored before the next two can be compared with it. Reordered
  // answers and '12,5' for 12.5 still count as the same event, while revenue 1 under the same id
  // conflicts.
  await expectReasons(address, key, [
    [event, 'stored'],
    [{ ...event, answers: { channel: 'Shop', revenue: '12,5' } }, 'same_event'],
    [{ ...event, answers: { revenue: 1, channel: 'Shop' } }, 'event_conflict'],
    [{ answers: event.answers }, 'invalid_event_id'],
    [{ eventId: 'b', answers: { revenue: 1, channel: 'Post' } }, 'invalid_fields'],
    [[event], 'invalid_payload'],
    [{ ...event, padding: 'x'.repeat(8192) }, 'payload_too_large'],
  ]);
  const { body, headers } = await ani.ask(`GET ${modules}/${id}`);
  // Of seven payloads one became an entry, but all seven are in the history. The earlier 401 left
  // no trace there.
  expect([body.entries.length, body.webhook.history.length]).toEqual([1, 7]);
  await service.clock.advance(30_000);
  const tag = { 'If-None-Match': headers.get('ETag')! };
  // Uses `ask` because `get` throws on a 304.
  expect((await ani.ask(`GET ${modules}/${id}`, undefined, tag)).status).toBe(304);

  await ani.get(`PATCH ${modules}/${id}`, { state: 'paused' });
  // A paused module still accepts the key and answers with a reason; a detached one refuses the
  // key itself.
  expect((await post(address, key, event)).body.reason).toBe('module_paused');
  await ani.get(`PATCH ${modules}/${id}`, { state: 'detached' });
  expect((await post(address, key, event)).status).toBe(401);
});

test('cash-book events become transactions that the clients’ replay accepts', async () => {
  const [till, bank, dollars] = accounts.map(({ id }) => id);
  const names = ['eventId', 'amount', 'date', 'description', 'currency', 'toAccount', 'direction'];
  const settings = `/v1/spaces/${spaceId}/ledger-webhook`;
  await ani.get(`PUT ${settings}`, {
    accountId: till,
    direction: 'mapped',
    paths: Object.fromEntries(names.map((name) => [name, `/${name}`])),
    aliases: { bank, dollars, till },
  });
  const { key } = await ani.get(`POST ${settings}/key`);
  const sale = { eventId: 1, amount: 500, date: '2026-03-01', description: 'Tea', direction: 'in' };
  const transfer = { ...sale, eventId: 2, direction: 'transfer' };

  // The refused payloads share ids 1 and 2 with the later stored ones, so a refusal must not use
  // up an event id. 'constructor' is a name that plain objects inherit, and it must not pass as an
  // alias.
  await expectReasons(`/v1/space-ledger-webhooks/${spaceId}`, key, [
    [{ ...sale, amount: 1.5 }, 'invalid_fields'],
    [{ ...sale, date: '1899-12-31' }, 'invalid_fields'],
    [{ ...sale, currency: 'USD' }, 'currency_mismatch'],
    [sale, 'stored'],
    [{ ...transfer, toAccount: 'constructor' }, 'invalid_account'],
    [{ ...transfer, toAccount: 'till' }, 'invalid_account'],
    [{ ...transfer, toAccount: 'dollars' }, 'currency_mismatch'],
    [{ ...transfer, toAccount: 'bank' }, 'stored'],
  ]);
  const { messages } = await ani.get(`GET /v1/conversations/${spaceId}/messages`);
  const log = messages.map(({ id, seq, body, senderId }: Json) => ({
    id,
    seq,
    op: JSON.parse(body),
    by: senderId,
    at: 1,
  }));
  const { txns, ignored } = replaySpace('ledger', log);
  expect(ignored).toBe(0);
  // Two stored events give three transactions, because the transfer is split into one out of the
  // till and one into the bank.
  expect([...txns.values()].map(({ direction, accountId }) => [direction, accountId])).toEqual([
    ['in', till],
    ['out', till],
    ['in', bank],
  ]);
});
