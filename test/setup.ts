/** What every unit test file starts and ends with. */
import { afterAll, vi } from 'vitest';
import { preloadPlatform } from '#/platform/preload';

// Newer versions of Node have a navigator with locks, by which the platform's files know a browser.
Reflect.deleteProperty(globalThis, 'navigator');

// Like the app, a file starts with the platform's entries loaded and empty. A test that starts the
// app's modules afresh (`vi.resetModules`) loads them again by the same call.
await preloadPlatform();

/** Vitest's own limit is one second and has no setting. A busy machine can stall for longer. */
const WAIT_LIMIT_MS = 60_000;
const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, {
    timeout: WAIT_LIMIT_MS,
    ...(typeof options === 'number' ? { timeout: options } : options),
  });

// The app loads modules on first use. One that is still loading when the file ends fails the run.
afterAll(() => vi.dynamicImportSettled());
