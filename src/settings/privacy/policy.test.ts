/*
 * Checks how the policy's queue handles saves that fail, overlap with a read, meet changes from
 * another device or outlive the account. Each test starts from `loaded`, which builds a policy on
 * a small fake server and finishes the first read, since a save before that does nothing. The
 * tests then change the server's record or its number of refusals and compare what it holds with
 * what is shown.
 */
import { expect, test, vi } from 'vitest';
import type { PrivacyPolicy } from '#/net/types';
import { createPolicy } from './policy';

async function loaded(initial: PrivacyPolicy) {
  const server = { held: initial, refusals: 0 };
  const account = new AbortController();
  const setPrivacy = vi.fn(async (next: PrivacyPolicy) => {
    // With `refusals` at 1 the first call throws and leaves 0, and the next one passes. The
    // counter then drops below zero, which refuses nothing.
    if (server.refusals-- > 0) throw new Error('offline');
    server.held = next;
  });
  const api = { getPrivacy: async () => server.held, setPrivacy };
  const policy = createPolicy({ api, signal: account.signal, onSaved() {} });
  await policy.loadPolicy();
  return { ...policy, server, account, setPrivacy, shown: () => policy.state.get().shown };
}

test('a failed save takes back only its own field, and never travels with the next one', async () => {
  const { savePolicy, server, shown } = await loaded({ retention: 86_400, future: 'kept' });
  server.refusals = 1;
  const saves = [savePolicy({ readReceipts: false }), savePolicy({ retention: 0 })];
  // Both changes are visible before either request has finished.
  expect(shown()).toEqual({ retention: 0, readReceipts: false, future: 'kept' });

  const outcomes = await Promise.allSettled(saves);
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);
  await savePolicy({ find: 'nobody' });
  // `readReceipts` is absent, so the refused change wasn't carried along by the later saves.
  // `future` shows that a field this code doesn't know survives writing the whole record.
  expect(server.held).toEqual({ retention: 0, find: 'nobody', future: 'kept' });
  expect(shown()).toEqual(server.held);
});

test('a save made during a read builds on what that read brings', async () => {
  const { loadPolicy, savePolicy, server } = await loaded({ retention: 86_400 });
  server.held = { retention: 0 };
  // The read is queued first, and the save must wait for its turn instead of starting from the
  // retention of 86400.
  await Promise.all([loadPolicy(), savePolicy({ calls: 'nobody' })]);
  expect(server.held).toEqual({ retention: 0, calls: 'nobody' });
});

test('a save keeps what another device has changed since the page was opened', async () => {
  const { savePolicy, server, shown } = await loaded({ retention: 86_400 });
  // Changes the record behind the policy's back, as another device would.
  server.held = { retention: 0 };
  await savePolicy({ readReceipts: false });
  expect(server.held).toEqual({ retention: 0, readReceipts: false });
  expect(shown()).toEqual(server.held);
});

test('a queued save is not sent once the account has ended', async () => {
  const { savePolicy, account, setPrivacy } = await loaded({});
  const saving = savePolicy({ retention: 86_400 });
  // Comes after the save was requested but before it could reach `setPrivacy`.
  account.abort();
  await expect(saving).rejects.toMatchObject({ name: 'AbortError' });
  expect(setPrivacy).not.toHaveBeenCalled();
});
