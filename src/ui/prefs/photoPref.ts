/** How photos are sent. The choice holds for the device, across accounts and servers. */
import { parseRecord } from '#/base/json';
import { createPreference, readStored, writeStored } from './preference';

export interface PhotoPrefs {
  compress: boolean;
  /** Keep the place where a photo was taken. */
  location: boolean;
}

export const DEFAULT_PHOTO_PREFS: PhotoPrefs = { compress: true, location: false };

const NAME = 'qm-photo-send';
const preference = createPreference(DEFAULT_PHOTO_PREFS);

function parse(text: string | null): PhotoPrefs {
  const stored = parseRecord(text);
  if (!stored) return DEFAULT_PHOTO_PREFS;
  return { compress: stored.compress !== false, location: stored.location === true };
}

export async function initPhotoPref(): Promise<void> {
  preference.set(parse(await readStored(NAME)));
}

export function setPhotoPref(changes: Partial<PhotoPrefs>): void {
  preference.set({ ...preference.get(), ...changes });
  writeStored(NAME, JSON.stringify(preference.get()));
}

export const photoPref = preference.get;
export const usePhotoPref = preference.use;
