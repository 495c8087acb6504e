/** Prepares a picked photo for sending, following the user's photo preferences. */
import { photoName } from '#/media/files/fileNames';
import { discard, writeTemporaryFile } from '#/media/files/temporaryFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { localAddresses } from '#/platform/localAddresses';
import type { Coordinates } from '#/platform/pickers.types';
import { photoPref } from '#/ui/prefs/photoPref';
import { compress } from './imageShrink';
import { preparePhoto } from './preparePhoto';

export interface ReadyPhoto {
  /** A new temporary file, which the receiver removes with `discard`. */
  file: LocalFile;
  name: string;
  type: string;
}

/** Undefined when the picked file can go unchanged. */
export async function readyPhoto(
  uri: string,
  name: string,
  type: string,
  location?: Coordinates,
): Promise<ReadyPhoto | undefined> {
  const prefs = photoPref();
  const prepared = await preparePhoto(await localAddresses.read(uri), prefs, async () => {
    const copy = await compress(uri);
    try {
      return { ...copy, bytes: await localAddresses.read(copy.uri), location };
    } finally {
      await discard(copy);
    }
  });
  if (!prepared) return undefined;
  const sentName = prepared.mime ? photoName(name, prepared.mime) : name;
  const file = await writeTemporaryFile('send', sentName, prepared.bytes);
  return { file, name: sentName, type: prepared.mime ?? type };
}
