/*
 * Runs the search for reportable messages, the list of reported ids, the marking of own messages
 * and the saved pauses against one store that all tests share. Rows written by one test stay for
 * the next, so each test that stores messages has its own chat id. The ids that a test expects
 * follow from the sequence numbers, as `row` names message 5 `m5`.
 */
import { expect, test } from 'vitest';
import { UnopenedReports } from '#/crypto/unopenedReports';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from './openLocalStore';
import {
  loadPauses,
  lockedToReport,
  markUnopened,
  rememberReported,
  reportedIds,
  savePauses,
} from './unopenedMessages';

const store = openLocalStore('me');
/**
 * Meets every condition of `reportableRow` for a user other than `u2`, so a test overrides just
 * the field it is about.
 */
const row = (seq: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  seq,
  senderId: 'u2',
  kind: 'text',
  body: '',
  createdAt: '2025-01-31T08:00:00.000Z',
  enc: true,
  fromDevice: 'd2',
  sealed: '{}',
  sealedErr: 'undecryptable',
  ...more,
});

test('locked messages are reported once, within the span asked for', async () => {
  // Messages 3 to 6 each break one condition. The gap before 9 shows that numbers need not be
  // consecutive.
  await store.put('c1', [
    row(1),
    row(2, { sealedErr: 'no_session' }),
    row(3, { sealedErr: 'key_changed' }),
    row(4, { secure: true }),
    row(5, { senderId: 'me' }),
    row(6, { deleted: true }),
    row(9),
  ]);
  const found = async (span?: { since: number; upTo: number }) =>
    (await lockedToReport(store, 'c1', 'me', span)).map(({ id }) => id);
  expect(await found()).toEqual(['m1', 'm2', 'm9']);
  // `since` is exclusive and `upTo` inclusive: 1 to 9 leaves out m1 and keeps m9.
  expect(await found({ since: 1, upTo: 9 })).toEqual(['m2', 'm9']);
  expect(await found({ since: 1, upTo: 8 })).toEqual(['m2']);
  expect(await found({ since: 9, upTo: 9 })).toEqual([]);
  await rememberReported(store, 'c1', ['m1']);
  expect(await lockedToReport(store, 'c1', 'me', { since: 0, upTo: 2 })).toEqual([
    { id: 'm2', device: { userId: 'u2', deviceId: 'd2' } },
  ]);

  // With m1 there are 601 ids, of which the last 500 stay: x100 to x599. Reporting x100 again
  // moves it to the end, so x101 becomes the oldest.
  const many = Array.from({ length: 600 }, (_, index) => `x${index}`);
  await rememberReported(store, 'c1', many);
  await rememberReported(store, 'c1', ['x100']);
  const kept = [...(await reportedIds(store, 'c1'))];
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([500, 'x101', 'x100']);
});

test('a long history is searched in pages, and no further after the account has ended', async () => {
  // Not secure where `at` is 0, 400 or 800, which gives messages 1, 401 and 801.
  const rows = Array.from({ length: 1000 }, (_, at) => row(at + 1, { secure: at % 400 > 0 }));
  await store.put('c3', rows);
  const pages: number[] = [];
  const paged: typeof store = {
    ...store,
    async list(...args) {
      const page = await store.list(...args);
      pages.push(page.length);
      return page;
    },
  };
  const found = await lockedToReport(paged, 'c3', 'me');
  expect(found.map(({ id }) => id)).toEqual(['m1', 'm401', 'm801']);
  expect(Math.max(...pages)).toBeLessThanOrEqual(200);
  // Message 999 alone lies in this span.
  await lockedToReport(paged, 'c3', 'me', { since: 998, upTo: 999 });
  expect(pages.at(-1)).toBe(1);

  const read = pages.length;
  const ended = () => {
    throw new Error('the account has ended');
  };
  // One page is read before the first check throws, and none after it.
  await expect(lockedToReport(paged, 'c3', 'me', { check: ended })).rejects.toThrow('ended');
  expect(pages).toHaveLength(read + 1);
});

test('own encrypted messages note who could not open them, once', async () => {
  const own = { senderId: 'me', secure: true, sealed: undefined, sealedErr: undefined };
  // Message 2 is not encrypted and 3 is from someone else, so only m1 can be marked.
  await store.put('c2', [row(1, own), row(2, { ...own, enc: undefined }), row(3)]);
  const report = (from: string) => markUnopened(store, 'c2', 'me', from, ['m1', 'm2', 'm3']);
  expect((await report('u2')).map(({ id, unopened }) => [id, unopened])).toEqual([['m1', ['u2']]]);
  expect(await report('u2')).toEqual([]);
  expect(await report('me')).toEqual([]);
  await report('u3');
  expect((await store.list('c2'))[0]!.unopened).toEqual(['u2', 'u3']);
});

test('pauses survive a restart', async () => {
  const device = { userId: 'u2', deviceId: 'd2' };
  const reports = new UnopenedReports();
  reports.note('c1', 'm1', device);
  reports.take('c1');
  await savePauses(store, reports);
  const next = new UnopenedReports();
  await loadPauses(store, next);
  next.note('c1', 'm1', device);
  expect(next.take('c1')).toBeNull();
  // Broken JSON must not make loading reject.
  await store.setMeta('e2ee-rep-at', '{');
  await loadPauses(store, next);
});
