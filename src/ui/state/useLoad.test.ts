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
