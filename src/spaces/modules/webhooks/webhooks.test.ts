/*
 * Checks how webhook setups are derived from sample payloads, and what may be saved. The first
 * tests list the paths of a sample and feed them to the two suggestion functions. A table then
 * runs drafts through the save check and the cleanup together, so the two can't drift apart. The
 * last test drives the store without React, with a save that it finishes by hand.
 */
import { expect, test, vi } from 'vitest';
import type { LedgerWebhookConfig, ModuleField } from '#/net/types';
import { deferred } from '#test/deferred';
import { moduleWebhookUrl } from './addresses';
import {
  canSaveConfig,
  configToSave,
  draftOf,
  suggestLedgerWebhookPaths,
} from './ledger/ledgerConfig';
import { createLedgerWebhookSetup } from './ledger/useLedgerWebhookSetup';
import { EMPTY_MAPPING, suggestWebhookMapping } from './module/webhookMapping';
import { webhookPayloadPaths } from './payloadPaths';

const nested = (levels: number) => `${'{"a":'.repeat(levels)}1${'}'.repeat(levels)}`;

// The cases cover escaping ("/" becomes "~1", "~" becomes "~0"), skipped nulls and NUL keys, and
// both sides of the depth limit. A key of 256 characters fails because its slash makes the path
// 257 long.
test.each([
  ['{"a/b":{"c~d":1},"__proto__":"x"}', ['/a~1b/c~0d', '/__proto__']],
  ['{"items":[{"id":"x"}],"ok":true,"gone":null,"a\\u0000":1}', ['/items/0/id', '/ok']],
  [nested(12), ['/a'.repeat(12)]],
  [nested(13), []],
  [`{"${'k'.repeat(256)}":1}`, []],
  [`{"n":[${Array(300).fill(1)}]}`, Array.from({ length: 256 }, (_, at) => `/n/${at}`)],
  ['[{"a":1}]', undefined],
  [`{"a":"${'x'.repeat(8192)}"}`, undefined],
])('the paths of a sample are listed within the limits (%#)', (sample, paths) => {
  expect(webhookPayloadPaths(sample)?.map(({ path }) => path)).toEqual(paths);
});

// Two event names cancel each other out and leave the plain "id"; two plain ids, or a boolean one,
// leave nothing.
test.each([
  ['{"delivery_id":1,"id":2}', '/delivery_id'],
  ['{"Event-ID":1,"deliveryId":2,"id":3}', '/id'],
  ['{"id":1,"order":{"id":2}}', ''],
  ['{"id":true}', ''],
])('in %s the event id is "%s"', (sample, eventId) => {
  expect(suggestWebhookMapping(webhookPayloadPaths(sample)!, [], EMPTY_MAPPING).eventId).toBe(
    eventId,
  );
});

test('a suggestion fills only what is not chosen yet', () => {
  // "constructor" has 11 letters, so its label fits the key "tanggal_11". As an id it also shows
  // that a member inherited by every object isn't taken for a chosen path.
  const fields = ['constructor', 'total'].map(
    (id): ModuleField => ({ id, label: `Tanggal ${id.length}`, kind: 'text', required: true }),
  );
  const paths = webhookPayloadPaths('{"id":1,"tanggal_11":"x","total":2}')!;
  expect(
    suggestWebhookMapping(paths, fields, { eventId: '/old', fields: { total: '/sum' } }),
  ).toEqual({
    eventId: '/old',
    fields: { total: '/sum', constructor: '/tanggal_11' },
  });
});

test('an address has one slash after the base, and an encoded id', () => {
  expect(moduleWebhookUrl('https://a.test//', 'x/y', true)).toBe(
    'https://a.test/v1/space-module-webhooks/x%2Fy/batch',
  );
});

test('for a cash book the first synonym in use decides, even when it is ambiguous', () => {
  // "transaction_id" comes before "id" among the synonyms. "date" occurs twice, so no date is
  // suggested, although "tanggal" occurs once.
  const sample = '{"id":1,"transaction_id":2,"date":3,"paid":{"date":4},"tanggal":5}';
  expect(suggestLedgerWebhookPaths(sample)).toEqual({ eventId: '/transaction_id' });
});

const accounts = ['till IDR', 'bank IDR', 'abroad USD'].map((line) => {
  const [id = '', currency = ''] = line.split(' ');
  return { id, name: id, currency };
});
/**
 * The outer draftOf fills the default paths in again after a case has replaced the whole paths
 * object.
 */
const configOf = (part: Partial<LedgerWebhookConfig>) =>
  draftOf({ ...draftOf(), accountId: 'till', ...part });

// The last column is the destination left after cleanup. "abroad" has another currency, so it is
// refused from a fixed source but allowed once a path names the source. "till" is the source
// itself, so it is emptied.
test.each<[Partial<LedgerWebhookConfig>, boolean, string]>([
  [{ accountId: 'gone' }, false, ''],
  [{ direction: 'in', toAccountId: 'bank' }, true, ''],
  [{ direction: 'transfer', toAccountId: 'bank' }, true, 'bank'],
  [{ direction: 'transfer', toAccountId: 'abroad' }, false, ''],
  [{ direction: 'transfer', toAccountId: 'abroad', paths: { account: '/from' } }, true, 'abroad'],
  [{ direction: 'transfer', toAccountId: 'till', paths: { toAccount: '/to' } }, true, ''],
  [{ direction: 'mapped', paths: { direction: ' ' } }, false, ''],
])('%j can be saved: %s', (part, canSave, toAccountId) => {
  expect(canSaveConfig(configOf(part), accounts)).toBe(canSave);
  expect(configToSave(configOf(part), accounts).toAccountId).toBe(toAccountId);
});

test('a taken code is refused while it is typed, and nothing changes during a save', async () => {
  // "archived" isn't among the accounts, so its code 10 is free to take, while 1 belongs to an
  // active account.
  const aliases = { 1: 'till', 7: 'bank', 10: 'archived' };
  // An unknown member, which has to survive both the load and the save.
  const config = { ...configOf({ aliases }), future: true };
  const setup = { config, accounts, connected: false };
  const saving = deferred<typeof setup>();
  const save = vi.fn(() => saving.promise);
  const { state, actions } = createLedgerWebhookSetup({
    get: async () => setup,
    save,
    key: vi.fn(),
    revoke: vi.fn(),
  });
  await actions.load();

  actions.setAlias('bank', '1');
  expect(state.get()).toMatchObject({
    typedCode: { text: '1', isRefused: true },
    error: true,
    draft: config,
  });
  actions.leaveAlias();
  expect(state.get()).toMatchObject({ typedCode: undefined, error: false, status: 'unchanged' });

  actions.setAlias('bank', '10 ');
  const saved = actions.save();
  // Runs while the save is pending, so it must have no effect: the expected config below still has
  // the default note path.
  actions.setPaths({ note: '/late' });
  saving.resolve(setup);
  await saved;
  const expected = { ...config, aliases: { 1: 'till', 10: 'bank' } };
  expect(save).toHaveBeenCalledWith(expected);
  expect([state.get().draft, state.get().status]).toEqual([expected, 'saved']);
});
