/*
 * Runs the theme and spaces-tab preferences against the web versions of the storage modules. The
 * cases follow a choice from memory to storage and back through the init functions, and cover
 * slow, failing and out-of-order storage. Storage is shared between the cases.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { appearance } from '#/platform/appearance';
import { files } from '#/platform/files';
import { loadFiles } from '#/platform/files.web';
import { secureStore } from '#/platform/secureStore';
import { loadSecrets } from '#/platform/secureStore.web';
import { readStored } from './preference';
import { initSpaceNavPref, setSpaceNavPref } from './spaceNavPref';
import { initThemePref, setThemePref } from './themePref';

beforeAll(() => Promise.all([loadFiles(), loadSecrets()]));
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('the theme is forced at once, kept, and found again at the next start', async () => {
  setThemePref('dark');
  expect(appearance.scheme()).toBe('dark');
  await vi.waitFor(async () => expect(await secureStore.get('qm-theme')).toBe('dark'));

  // Dropping the forced scheme imitates a fresh start, so only the stored value can bring dark
  // back.
  appearance.setScheme(null);
  await initThemePref();
  expect(appearance.scheme()).toBe('dark');

  // An unknown stored value must not be applied; the scheme ends up light.
  await secureStore.set('qm-theme', 'sepia');
  appearance.setScheme(null);
  await initThemePref();
  expect(appearance.scheme()).toBe('light');
});

test('a store that fails or takes too long gives the default', async () => {
  const get = vi.spyOn(secureStore, 'get').mockRejectedValueOnce(new Error('locked'));
  expect(await readStored('qm-lang')).toBeNull();

  vi.useFakeTimers();
  // This answer would come after 4000 ms, past the read limit of 3000, so the result is null and
  // not `id`.
  get.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 4000, 'id')));
  const slow = readStored('qm-lang');
  await vi.advanceTimersByTimeAsync(3000);
  expect(await slow).toBeNull();
});

test('a quick change of mind leaves the last choice stored, also when its write is the faster', async () => {
  // Taken before the spy is installed, so the delayed write still reaches the real store.
  const { set } = secureStore;
  const slowly = (...entry: Parameters<typeof set>) =>
    new Promise<void>((resolve) => setTimeout(() => resolve(set(...entry)), 20));
  const written = vi.spyOn(secureStore, 'set').mockImplementationOnce(slowly);
  setThemePref('dark');
  setThemePref('light');
  // The second write waits in the queue for the first, so both calls have to be seen before their
  // results can be awaited.
  await vi.waitFor(() => expect(written).toHaveBeenCalledTimes(2));
  await written.mock.results[0]!.value;
  await written.mock.results[1]!.value;
  expect(await secureStore.get('qm-theme')).toBe('light');
});

test('a quick change of mind leaves the marker file as the last choice says', async () => {
  const marker = 'documents/space-tab-hidden';
  // Sets the preference from the marker first, because `setSpaceNavPref` ignores a value equal to
  // the current one.
  initSpaceNavPref();
  setSpaceNavPref(false);
  setSpaceNavPref(true);
  setSpaceNavPref(false);
  await vi.waitFor(() => expect(files.exists(marker)).toBe(true));
  setSpaceNavPref(true);
  await vi.waitFor(() => expect(files.exists(marker)).toBe(false));
});
