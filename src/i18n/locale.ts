/**
 * The app's language: the user's choice, or the device's language as long as there is none.
 * Every change notifies the listeners before the changing call returns; storage is never waited for.
 */

import { createStore, patch, useStorePart } from '#/base/store';

export type LocaleCode = 'id' | 'en';

export type LocaleInfo = { code: LocaleCode; name: string };

/** Where the user's choice is kept. `get` must settle: the app shows nothing until it has. */
export type LocaleStorage = {
  get(): Promise<string | null | undefined>;
  set(value: string): Promise<void>;
  clear?(): Promise<void>;
};

export const LOCALES: readonly LocaleInfo[] = [
  { code: 'id', name: 'Bahasa Indonesia' },
  { code: 'en', name: 'English' },
];
export const SUPPORTED: readonly LocaleCode[] = LOCALES.map((locale) => locale.code);
export const FALLBACK_LOCALE: LocaleCode = 'en';
/** Stands for "no choice" in a storage that cannot delete its entry. */
export const DEVICE_CHOICE = 'device';

const language = createStore<{ code: LocaleCode; followsDevice: boolean }>({
  code: FALLBACK_LOCALE,
  followsDevice: true,
});

export const getLocale = (): LocaleCode => language.get().code;
export const followsDeviceLocale = (): boolean => language.get().followsDevice;
export const subscribeLocale = language.subscribe;

export const useLocale = (): LocaleCode => useStorePart(language, getLocale);
export const useFollowsDeviceLocale = (): boolean => useStorePart(language, followsDeviceLocale);

export function localeName(code: string): string {
  return LOCALES.find((locale) => locale.code === code)?.name ?? code;
}

export function setLocale(code: string): LocaleCode {
  const next = supportedLocale(code) ?? FALLBACK_LOCALE;
  if (next !== getLocale()) patch(language, { code: next });
  return getLocale();
}

function setFollowsDevice(followsDevice: boolean): void {
  if (followsDevice !== followsDeviceLocale()) patch(language, { followsDevice });
}

function supportedLocale(code: string | null | undefined): LocaleCode | undefined {
  return SUPPORTED.find((supported) => supported === code);
}

export function startLocale(
  saved: string | null | undefined,
  deviceLanguages: readonly string[],
): LocaleCode {
  const choice = supportedLocale(saved);
  setFollowsDevice(choice === undefined);
  return setLocale(choice ?? detectLocale(deviceLanguages));
}

export async function initLocale(
  storage: LocaleStorage,
  deviceLanguages: readonly string[],
): Promise<LocaleCode> {
  let saved: string | null | undefined;
  try {
    saved = await storage.get();
  } catch {
    saved = null;
  }
  return startLocale(saved, deviceLanguages);
}

export async function chooseLocale(storage: LocaleStorage, code: LocaleCode): Promise<void> {
  setFollowsDevice(false);
  setLocale(code);
  await write(() => storage.set(code));
}

export async function followDeviceLocale(
  storage: LocaleStorage,
  deviceLanguages: readonly string[],
): Promise<LocaleCode> {
  setFollowsDevice(true);
  const language = setLocale(detectLocale(deviceLanguages));
  await write(() => (storage.clear ? storage.clear() : storage.set(DEVICE_CHOICE)));
  return language;
}

let lastWrite: Promise<void> = Promise.resolve();

/** Writes run in order, so that the latest choice is the one that is stored. */
function write(change: () => Promise<void>): Promise<void> {
  lastWrite = lastWrite.then(change).catch(() => {
    // The choice still applies until the app closes; the next start uses the previously stored one.
  });
  return lastWrite;
}

export function detectLocale(deviceLanguages: readonly string[]): LocaleCode {
  return matchLocale(deviceLanguages, SUPPORTED, FALLBACK_LOCALE);
}

/** The first tag that matches a supported language wins, even if a later tag matches exactly. */
export function matchLocale<Code extends string>(
  tags: readonly string[],
  supported: readonly Code[],
  fallback: Code,
): Code {
  const find = (code: string) => supported.find((entry) => entry.toLowerCase() === code);
  for (const tag of tags) {
    const exact = tag.toLowerCase().replace('_', '-');
    const base = exact.split('-', 1)[0] ?? '';
    // Android still calls Indonesian by its old code.
    const match = find(exact) ?? find(base) ?? (base === 'in' ? find('id') : undefined);
    if (match) return match;
  }
  return fallback;
}
