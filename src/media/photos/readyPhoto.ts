/** Prepares a picked photo for sending, following the user's photo preferences. */
import { photoName } from '#/media/files/fileNames';
import { discard, writeTemporaryFile } from '#/media/files/temporaryFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { localAddresses } from '#/platform/localAddresses';
import type { Coordinates } from '#/platform/pickers.types';
import type { PhotoPrefs } from '#/ui/prefs/photoPref';
import { compress } from './imageShrink';
import { preparePhoto } from './preparePhoto';
import { readPhoto } from './readPhoto';

export interface PickedPhoto {
  uri: string;
  name: string;
  type: string;
}

/** A new temporary file, which the receiver removes with `discard`. */
export interface ReadyPhoto extends LocalFile {
  type: string;
}

/** Undefined when the picked file can go unchanged. */
export async function readyPhoto(
  { uri, name, type }: PickedPhoto,
  prefs: PhotoPrefs,
  location?: Coordinates,
): Promise<ReadyPhoto | undefined> {
  const { bytes, isPart } = await readPhoto(uri);
  const encode = async () => {
    const copy = await compress(uri);
    try {
      return { ...copy, bytes: await localAddresses.read(copy.uri), location };
    } finally {
      await discard(copy);
    }
  };
  const prepared = await preparePhoto(bytes, prefs, encode, isPart);
  if (!prepared) return undefined;
  const sentName = prepared.mime ? photoName(name, prepared.mime) : name;
  const file = await writeTemporaryFile('send', sentName, prepared.bytes);
  return { ...file, name: sentName, type: prepared.mime ?? type };
}
