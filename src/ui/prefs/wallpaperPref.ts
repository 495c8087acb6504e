/** The background of conversations. */
import { wallpaperId } from '#/model/chats/chatLooks';
import { createPreference, readStored, writeStored } from './preference';

export type WallpaperId = ReturnType<typeof wallpaperId>;

const NAME = 'qm-wallpaper';
const preference = createPreference<WallpaperId>('default');

export async function initWallpaperPref(): Promise<void> {
  // What was stored passes through `wallpaperId` first, so the preference holds only ids which
  // that function returns.
  preference.set(wallpaperId(await readStored(NAME)));
}

export function setWallpaperPref(id: WallpaperId): void {
  // The preference is set before the write starts, so the choice does not depend on the write.
  preference.set(id);
  writeStored(NAME, id);
}

export const useWallpaperPref = preference.use;
