/*
 * Drives `createLoad` outside a component, with a fetch whose promises are settled by hand.
 * `setUp` keeps them in call order, so a test can start overlapping requests, answer them in an
 * order of its choice and then compare the final state in the store.
 */
import { expect, test } from 'vitest';
import { deferred } from '#test/deferred';
import { createLoad } from './useLoad';

function setUp() {
  const requests: ReturnType<typeof deferred<string>>[] = [];
  const load = createLoad(() => {
    requests.push(deferred());
    return requests.at(-1)!.promise;
  });
  return { load, requests };
}

test('only the newest request counts', async () => {
  const { load, requests } = setUp();
  // Each `reload` calls the fetch before its first await, so both requests exist here. The second
  // has already aborted the first, whose late 'old' is then dropped.
  const both = Promise.all([load.reload(), load.reload()]);
  requests[1]!.resolve('new');
  requests[0]!.resolve('old');
  await both;
  expect(load.state.get()).toEqual({ value: 'new', loading: false, failed: false });
});

test('a value that was set survives an older request and a failed reload', async () => {
  const { load, requests } = setUp();
  const older = load.reload();
  load.set('saved');
  requests[0]!.resolve('stale');
  await older;
  const failing = load.reload();
  requests[1]!.reject(new Error('offline'));
  await failing;
  expect(load.state.get()).toMatchObject({ value: 'saved', loading: false, failed: true });
});

test.each([
  ['its value', 'newer', undefined],
  ['the old value, if it fails', 'old', undefined],
  ['what was set meanwhile', 'set', 'set'],
  ['what was reloaded meanwhile', 'reloaded', 'reload'],
])('a refresh in the background leaves %s', async (_, expected, meanwhile) => {
  const { load, requests } = setUp();
  // Needed first: a new load starts with `loading: true`, and `refreshQuietly` returns at once
  // while that holds.
  load.set('old');
  const answer = deferred<string>();
  const refreshing = load.refreshQuietly(() => answer.promise);
  if (meanwhile === 'set') load.set('set');
  const reloading = meanwhile === 'reload' && load.reload();
  if (expected === 'old') answer.reject(new Error('offline'));
  else answer.resolve('newer');
  await refreshing;
  // Only the 'reload' case has a request here; elsewhere `reloading` is false and awaiting it does
  // nothing.
  requests[0]?.resolve('reloaded');
  await reloading;
  expect(load.state.get()).toEqual({ value: expected, loading: false, failed: false });
});
