/*
 * Runs the real update store against a fake phone, server and storage, on a fake clock.
 * `createPhone` ties them together through one mutable `world`: a test changes it, lets the store
 * act, moves the clock and then looks at the store's state and the calls made. Retries, timeouts
 * and waiting periods pass without real delay, but nothing that sleeps goes on until a test
 * advances the time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import type { AppUpdate, DownloadStatus, SystemDownloads } from '#/platform/appUpdate.types';
import { androidPackage } from '#test/packageFiles';
import { percentOf } from './followDownload';
import { parsePublishedBuild } from './publishedBuild';
import { AUTO_CHECK_EVERY_MS, createUpdateStore } from './updateStore';

const HOUR = 3600_000;
/**
 * The size of 1000 bytes makes percentages easy to follow: 290 bytes are 29 percent.
 */
const MANIFEST = { version: '1.2.0', build: 12, sha256: 'ab'.repeat(32), size: 1000 };
const PACKAGE = { ...MANIFEST, name: 'app.test' };
const DOWNLOAD_MS = 1000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A phone with build 11. `served` describes the file that a download brings. */
function createPhone(statuses?: Partial<DownloadStatus>[]) {
  const world = {
    manifest: MANIFEST as unknown,
    answerMs: 0,
    served: PACKAGE,
    file: undefined as typeof PACKAGE | undefined,
    failures: 0,
    isInFront: true,
    started: 0,
    entries: new Map<string, string>(),
  };
  // Without statuses the phone has no download service, and the store downloads within the app.
  const system: SystemDownloads | undefined = statuses && {
    startDownload: () => ++world.started,
    // Each poll uses up one status until a single one is left, which then repeats. The total of -1
    // stands for an unknown size, so the percentage falls back to the manifest's size.
    downloadStatus: () => ({
      ...{ status: 'running', bytes: 0, total: -1, reason: 0, path: '/done.apk' },
      ...(statuses.length > 1 ? statuses.shift() : statuses[0]),
    }),
    cancelDownload: vi.fn(),
    async take() {
      world.file = world.served;
    },
  };
  const phone: AppUpdate = {
    packageName: 'app.test',
    installedBuild: 11,
    async download(_url, _name, { signal, onProgress }) {
      onProgress(290);
      await sleep(DOWNLOAD_MS, signal);
      // With two failures, the first two attempts see 2 and 1 and throw; the third sees 0 and
      // succeeds.
      if (world.failures-- > 0) throw new Error('connection lost');
      world.file = world.served;
    },
    // Null without a file makes `matches` stop at the size, before it asks for a digest that isn't
    // there.
    size: () => world.file?.size ?? null,
    sha256: async () => world.file!.sha256,
    async read(_name, from, length) {
      const { name, build, size } = world.file!;
      const bytes = Buffer.alloc(size);
      androidPackage(name, build).copy(bytes);
      return bytes.subarray(from, from + length);
    },
    async clear() {
      world.file = undefined;
    },
    canInstall: () => true,
    install: vi.fn(async () => {}),
    openInstallSettings: async () => {},
    system,
  };
  // The wait follows the request's signal, so the check's own time limit can cut it short.
  const fetch = vi.fn(async (_url: unknown, init?: RequestInit) => {
    if (world.answerMs) await sleep(world.answerMs, init?.signal ?? undefined);
    return Response.json(world.manifest);
  });
  // A second call acts as a restart of the app: the store is new, but the file and the stored
  // entries in `world` remain.
  const startApp = () =>
    createUpdateStore({
      phone,
      base: 'https://downloads.test/',
      fetch,
      isInFront: () => world.isInFront,
      storage: {
        get: async (name) => world.entries.get(name) ?? null,
        set: async (name, text) => void world.entries.set(name, text),
        delete: async (name) => void world.entries.delete(name),
      },
    });
  const store = startApp();
  async function download(waitMs = 60_000) {
    await store.checkForUpdate(true);
    // Awaiting this would hang, because the download sleeps on the fake clock that only the next
    // line moves. The default minute outlasts all retries: three attempts of 1 s with waits of 2 s
    // and 5 s in the app, or waits of 17 s in total with the service.
    void store.downloadUpdate();
    await vi.advanceTimersByTimeAsync(waitMs);
    // `matches` loads the identity reader with a dynamic import, which advancing the clock doesn't
    // complete.
    await vi.dynamicImportSettled();
    return store.state.get().download;
  }
  return { world, phone, fetch, store, startApp, download, now: store.state.get };
}

test('only a complete and sane manifest is accepted', () => {
  expect(parsePublishedBuild({ ...MANIFEST, sha256: 'AB'.repeat(32) })).toEqual(MANIFEST);
  const faults = [
    { version: '1 2' },
    { build: 0 },
    { build: 1.5 },
    { build: '12' },
    { build: 2_100_000_001 },
    { size: 419_430_401 },
    { sha256: 'ab' },
  ];
  for (const fault of faults)
    expect(parsePublishedBuild({ ...MANIFEST, ...fault })).toBeUndefined();
  expect(parsePublishedBuild(null)).toBeUndefined();
});

test('percentages are exact and stay within bounds', () => {
  // In order: an exact 29, an unknown total replaced by the fallback of 10, more bytes than the
  // total capped at 100, and no usable total at all.
  expect([percentOf(29, 100), percentOf(5, -1, 10), percentOf(9, 5), percentOf(5, 0)]).toEqual([
    29, 50, 100, 0,
  ]);
});

test('automatic checks wait six hours, or ten minutes after a failure, which stays invisible', async () => {
  const { world, store, fetch, now } = createPhone();
  const checksAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    await store.checkIfDue();
    return fetch.mock.calls.length;
  };
  // The answer would come after 16 s, but the check gives up after 15 s.
  world.answerMs = 16_000;
  void store.checkIfDue();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(now()).toMatchObject({ checking: false, result: 'unknown' });
  world.answerMs = 0;
  // One millisecond short of ten minutes after the failure there is still one request; the next
  // millisecond brings the second.
  expect([await checksAfter(599_999), await checksAfter(1)]).toEqual([1, 2]);
  expect([await checksAfter(AUTO_CHECK_EVERY_MS - 1), await checksAfter(1)]).toEqual([2, 3]);
});

// An automatic check stays quiet only for the same build within a day. Exactly 24 hours is enough
// to ask again, and -1 stands for a clock that was set back, which must not silence the offer.
test.each([
  [3, 12, false, false],
  [3, 12, true, true],
  [3, 13, false, true],
  [24, 12, false, true],
  [-1, 12, false, true],
])(
  '%i hours after "Later", build %i, manual %s: offered %s',
  async (hours, build, manual, sheet) => {
    const { world, store, now } = createPhone();
    await store.checkForUpdate(false);
    store.postponeUpdate();
    vi.setSystemTime(Date.now() + hours * HOUR);
    world.manifest = { ...MANIFEST, build };
    await store.checkForUpdate(manual);
    expect(now().sheet).toBe(sheet);
  },
);

test.each([{ size: 999 }, { sha256: 'cd'.repeat(32) }, { build: 11 }, { name: 'app.other' }])(
  'a package with the wrong %o is deleted and never reaches the installer',
  async (fault) => {
    for (const statuses of [undefined, [{ status: 'done' as const }]]) {
      const { world, phone, store, download } = createPhone(statuses);
      // Only the delivered file changes, while the manifest still promises the original, so each
      // row breaks one of the comparisons in `matches`.
      world.served = { ...PACKAGE, ...fault };
      expect(await download()).toEqual({ step: 'failed', why: 'mismatch' });
      // Asks for the installation directly, to show that a failed step blocks it as well.
      await store.installUpdate();
      expect(phone.install).not.toHaveBeenCalled();
      expect(world.file).toBeUndefined();
    }
  },
);

// The single install call comes without a call of `installUpdate` here: a finished download opens
// the installer by itself.
test.each([
  [2, 'ready', 1],
  [3, 'failed', 0],
])('the app tries three times: %i failures end as %s', async (failures, step, installs) => {
  const { world, phone, download } = createPhone();
  world.failures = failures;
  expect((await download()).step).toBe(step);
  expect(phone.install).toHaveBeenCalledTimes(installs);
});

test('the installer waits during a call and in the background, and needs the file', async () => {
  const { world, phone, store, download, now } = createPhone();
  store.holdUpdateInstall(true);
  expect(await download()).toEqual({ step: 'ready' });
  store.holdUpdateInstall(false);
  world.isInFront = false;
  // The file from the first round still matches, so this round ends as ready without loading it
  // again.
  expect(await download()).toEqual({ step: 'ready' });
  // The file can vanish between the download and the tap. The store then goes back to the offer.
  world.file = undefined;
  await store.installUpdate();
  expect(now().download).toEqual({ step: 'offer' });
  expect(phone.install).not.toHaveBeenCalled();
});

test.each(['postponed', 'withdrawn'])('a download stops when the update is %s', async (how) => {
  const { world, phone, store, download, now } = createPhone();
  expect(await download(DOWNLOAD_MS / 2)).toMatchObject({ step: 'downloading', percent: 29 });
  // Build 11 is the installed one, so the next check finds nothing newer and withdraws the offer.
  world.manifest = { ...MANIFEST, build: 11 };
  await (how === 'postponed' ? store.postponeUpdate() : store.checkForUpdate(false));
  // Gives a download that was still running ample time to finish and leave a file behind.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(now()).toMatchObject({ sheet: false, download: { step: 'offer' } });
  expect(world.file).toBeUndefined();
  expect(phone.install).not.toHaveBeenCalled();
});

// A full disk or a 4xx status ends at once. Other failures get three restarts after the first
// start, which makes four, and a missing download gets one, which makes two.
test.each([
  ['failed', 1006, 1, 'space'],
  ['failed', 404, 1, 'server'],
  ['failed', 503, 4, 'server'],
  ['failed', 1008, 4, 'broken'],
  ['failed', 1000, 4, undefined],
  ['missing', 0, 2, undefined],
] as const)(
  'a system download that is %s (%i) starts %i times',
  async (status, code, starts, reason) => {
    const { world, download } = createPhone([{ status, reason: code }]);
    expect(await download()).toEqual({ step: 'failed', why: 'download', reason });
    expect(world.started).toBe(starts);
    expect(world.entries.has('qm-update-dl')).toBe(false);
  },
);

test('a system download is followed again after a restart, without installing by itself', async () => {
  // The phone keeps this very array, so replacing its element later changes what the service
  // reports.
  const statuses: Partial<DownloadStatus>[] = [{ status: 'paused', bytes: 370 }];
  const { world, phone, startApp, download } = createPhone(statuses);
  expect(await download(0)).toEqual({
    step: 'downloading',
    percent: 37,
    system: true,
    waiting: true,
  });
  // Drops the first store's pending poll, as the end of the app would. Otherwise both stores would
  // follow the download.
  vi.clearAllTimers();

  statuses[0] = { status: 'done' };
  const restarted = startApp();
  await restarted.checkForUpdate(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(restarted.state.get().download).toEqual({ step: 'ready' });
  // Still one start: the new store took up the saved id instead of starting a download of its own.
  expect(world.started).toBe(1);
  expect(phone.install).not.toHaveBeenCalled();
});
