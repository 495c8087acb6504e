/*
 * Drives the language module through its exported functions, with a small in-memory object as the
 * storage. The module holds one current language and one queue of writes for as long as it is
 * loaded, so the tests share both. The language is reset before each test; the queue is not, so a
 * write that never settles would block the writes of later tests.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  chooseLocale,
  detectLocale,
  followDeviceLocale,
  followsDeviceLocale,
  getLocale,
  initLocale,
  type LocaleStorage,
  localeName,
  setLocale,
  startLocale,
  subscribeLocale,
} from './locale';

/** A fake storage, with or without support for deleting. */
function storageWith(saved: string | null, canClear = true) {
  // The methods read and write `saved` on this very object, so a test can inspect what is stored
  // or swap a method after creation.
  const storage = {
    saved,
    get: async () => storage.saved,
    set: async (value: string) => {
      storage.saved = value;
    },
    ...(canClear && {
      clear: async () => {
        storage.saved = null;
      },
    }),
  };
  return storage satisfies LocaleStorage;
}

const state = () => [getLocale(), followsDeviceLocale()];

beforeEach(() => {
  // Null is no choice and an empty list matches nothing, so each test starts from ['en', true].
  startLocale(null, []);
});

test.each([
  [['in_ID'], 'id'],
  [['id-ID'], 'id'],
  [['EN'], 'en'],
  [['fr_FR', 'in_ID', 'en'], 'id'],
  [['fr_FR'], 'en'],
  [[], 'en'],
])('the device languages %o give %s', (tags, locale) => {
  // In the fourth row 'fr_FR' matches nothing, then 'in_ID' becomes 'in-id', whose base 'in'
  // counts as 'id'. The exact 'en' after it is not reached.
  expect(detectLocale(tags)).toBe(locale);
});

test('a saved choice wins over the device, and nothing else counts as a choice', async () => {
  await initLocale(storageWith('id'), ['en-US']);
  expect(state()).toEqual(['id', false]);
  // A saved code is compared exactly, unlike a device tag, so even 'EN' is no choice and 'in_ID'
  // decides.
  for (const saved of ['device', null, '', 'EN', 'fr']) {
    await initLocale(storageWith(saved), ['in_ID']);
    expect(state()).toEqual(['id', true]);
  }
});

test('an unreadable storage leaves the app in the device language', async () => {
  const broken: LocaleStorage = {
    get: () => Promise.reject(new Error('locked')),
    set: () => Promise.reject(new Error('locked')),
  };
  expect(await initLocale(broken, ['id'])).toBe('id');
  // The write queue catches the rejection, so this await resolves and the choice applies although
  // nothing was stored.
  await chooseLocale(broken, 'en');
  expect(state()).toEqual(['en', false]);
});

test('listeners are notified once per change, synchronously', () => {
  const listener = vi.fn();
  const unsubscribe = subscribeLocale(listener);
  const storage = storageWith(null);
  // The language is English already, so the one notification comes from the flag that stops
  // following the device. No await is needed, because both changes happen before the write.
  void chooseLocale(storage, 'en');
  expect(listener).toHaveBeenCalledTimes(1);
  expect(setLocale('id')).toBe('id');
  // Setting the current language again patches nothing, which keeps the count at 2.
  setLocale('id');
  expect(listener).toHaveBeenCalledTimes(2);
  // An unsupported code falls back to English. That is a change from 'id' and makes the third
  // notification; the one after unsubscribing is not counted.
  expect(setLocale('fr')).toBe('en');
  unsubscribe();
  setLocale('id');
  expect(listener).toHaveBeenCalledTimes(3);
});

test('going back to the device language forgets the choice', async () => {
  // A storage that can delete ends up empty; one that can't gets the word 'device', which reads as
  // no choice at the next start.
  for (const [canClear, left] of [
    [true, null],
    [false, 'device'],
  ] as const) {
    const storage = storageWith('en', canClear);
    expect(await followDeviceLocale(storage, ['id-ID'])).toBe('id');
    expect(storage.saved).toBe(left);
    expect(followsDeviceLocale()).toBe(true);
  }
});

test('the latest choice stays stored when an earlier write is slow', async () => {
  const storage = storageWith(null);
  const write = storage.set;
  let release = () => {};
  storage.set = async (value) => {
    // Holds back only the write of 'id', until the test calls `release`.
    if (value === 'id') await new Promise<void>((resolve) => (release = resolve));
    await write(value);
  };
  const slow = chooseLocale(storage, 'id');
  const latest = chooseLocale(storage, 'en');
  // Gives the queue a turn to start the first write, which is what sets `release`. Without it the
  // empty function would be called and the write of 'id' would wait forever.
  await Promise.resolve();
  release();
  await Promise.all([slow, latest]);
  expect(storage.saved).toBe('en');
});

test('languages are named in their own words', () => {
  expect([localeName('id'), localeName('fr')]).toEqual(['Bahasa Indonesia', 'fr']);
});
