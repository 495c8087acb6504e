/*
 * Runs the state behind the modules screens against a mocked API and fake timers, without
 * rendering anything. Most tests open one module, queue the next answers on the `get` mock,
 * trigger a read through `sync` or an action, and let pending promises finish before looking at
 * the state. Answers queued with the `Once` variants are used up in order, after which `get`
 * returns the opened module again. A queued answer must therefore be set before the read that
 * should receive it. The last test checks the catalog filter by itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { SpaceModule, SpaceModulesApi } from '#/net/types';
import { deferred } from '#test/deferred';
import { moduleOf } from '#test/moduleSeed';
import { availableModules, createSpaceModules } from './useSpaceModules';

// The poll waits on a timer, so the clock has to be fake before a model is created.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Advancing by zero moves no poll forward but lets the promise callbacks of a finished read run.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const offline = new NetworkError('offline');
const denied = new ApiError(403, 'forbidden', 'forbidden');

/**
 * Returns after the first read, so `get` has already been called once. The counts in the tests
 * include that call.
 */
async function openModule(module: SpaceModule) {
  const get = vi.fn<SpaceModulesApi['get']>(async () => module);
  const api = { get, list: async () => ({}) } as unknown as SpaceModulesApi;
  const model = createSpaceModules(api, { initialSelected: module.id });
  model.sync();
  await settle();
  return { ...model, get, now: model.state.get };
}

// The module is checked once before `settle`, while the read is still running, and once after it
// fails. Only the 403 clears it.
test('a new revision keeps the open module, unless access to it has ended', async () => {
  const module = moduleOf();
  const { sync, get, now } = await openModule(module);
  get.mockRejectedValueOnce(offline).mockRejectedValueOnce(denied);
  sync();
  expect(now().data).toBe(module);
  await settle();
  expect(now()).toMatchObject({ data: module, error: t('shared.space.err.failed') });
  sync();
  await settle();
  expect(now()).toMatchObject({ data: undefined, error: t('shared.modules.accessDenied') });
});

// The polls fall at 30 and 60 seconds. The first fails offline and leaves the error empty, since a
// poll reports only failures that take the module away. The second is refused, which clears the
// module and ends the chain, so 300 more seconds add just one call: 3 in all.
test('a module with a webhook is read every 30 seconds, through outages, until it is refused', async () => {
  const { get, now } = await openModule(moduleOf({ webhookActive: true }));
  get.mockRejectedValueOnce(offline).mockRejectedValueOnce(denied);
  await vi.advanceTimersByTimeAsync(29_999);
  expect(get).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect([get.mock.calls.length, now().error, !!now().data]).toEqual([2, '', true]);
  await vi.advanceTimersByTimeAsync(300_000);
  expect([get.mock.calls.length, now().data]).toEqual([3, undefined]);
});

// The first `sync` ends with the offline error on top. The second read succeeds and leaves the
// error alone, so the conflict put back at its start stays visible until `refresh` forgets it.
test("a refused change is still explained after the space's new revision", async () => {
  const { actions, sync, get, now } = await openModule(moduleOf());
  const conflict = new ApiError(409, 'module_conflict', 'already decided');
  await actions.change(() => Promise.reject(conflict));
  get.mockRejectedValueOnce(offline);
  for (const error of ['shared.space.err.failed', 'shared.modules.conflict'] as const) {
    sync();
    await settle();
    expect(now().error).toBe(t(error));
  }
  await actions.refresh();
  expect(now().error).toBe('');
});

// Selecting `c` aborts the read for `b`, so the late answer finds its signal aborted and changes
// nothing.
test('the answer for an earlier selection is dropped', async () => {
  const { actions, get, now } = await openModule(moduleOf());
  const slow = deferred<SpaceModule>();
  get.mockReturnValueOnce(slow.promise).mockResolvedValueOnce(moduleOf({ id: 'c' }));
  actions.select('b');
  actions.select('c');
  await settle();
  slow.resolve(moduleOf({ id: 'b' }));
  await settle();
  expect(now().data?.id).toBe('c');
});

// The write itself selects a module after `stop`, as an installation would. The 60 seconds would
// cover two polls if one were still scheduled.
test('one change runs at a time, and one that ends after the screen has closed starts no reads', async () => {
  const { actions, stop, get } = await openModule(moduleOf({ webhookActive: true }));
  const [write, second] = [deferred(), vi.fn()];
  const first = actions.change(() => write.promise.then(() => actions.select('new')));
  expect(await actions.change(second)).toBe(false);
  stop();
  write.resolve();
  expect(await first).toBe(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([second.mock.calls.length, get.mock.calls.length]).toEqual([0, 1]);
});

// The replaced read waits for the newer one, so `change` ends only with the `paused` record.
test("a change stays busy when the space's new revision replaces its read", async () => {
  const { actions, sync, get, now } = await openModule(moduleOf());
  const [replaced, latest] = [deferred<SpaceModule>(), deferred<SpaceModule>()];
  get.mockReturnValueOnce(replaced.promise).mockReturnValueOnce(latest.promise);
  const change = actions.change(async () => {});
  await settle();
  sync();
  replaced.reject(new DOMException('cancelled', 'AbortError'));
  await settle();
  expect(now().busy).toBe(true);
  latest.resolve(moduleOf({ state: 'paused' }));
  expect(await change).toBe(true);
  expect(now()).toMatchObject({ busy: false, data: { state: 'paused' } });
});

// The write succeeded, so `change` gives true although the read failed. After a good refresh the
// module is current again, and the same outage leaves it in place.
test('a module that cannot be read after a change is not shown as it was before', async () => {
  const { actions, sync, get, now } = await openModule(moduleOf());
  get.mockRejectedValueOnce(offline);
  expect(await actions.change(async () => {})).toBe(true);
  expect(now()).toMatchObject({ data: undefined, error: t('shared.space.err.failed') });
  await actions.refresh();
  get.mockRejectedValueOnce(offline);
  sync();
  await settle();
  expect(now().data).toBeDefined();
});

// The detached `form` still counts as installed and removes both `form` entries, also the one with
// its own `catalogId`.
test('a kind that is installed is offered again only with multiple installs', () => {
  const catalog = [
    { kind: 'form' },
    { kind: 'form', catalogId: 'c' },
    { kind: 'approval' },
  ] as const;
  const list = {
    catalog: [...catalog],
    installed: [{ id: 'a', kind: 'form', title: '', state: 'detached' } as const],
  };
  expect(availableModules(list)).toEqual([{ kind: 'approval' }]);
  expect(availableModules({ ...list, multipleInstall: true })).toEqual(catalog);
});
