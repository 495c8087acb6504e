/**
 * Gives the edited copy of a photo the place where it was taken, because rendering drops all
 * metadata. Only if the user includes places: another photo would lose it again when it is sent.
 */
import { discard } from '#/media/files/temporaryFiles';
import { placeOf } from '#/media/metadata/locationBlock';
import { withGps } from '#/media/metadata/withGps';
import { cacheFiles } from '#/platform/cacheFiles';
import type { RenderedImage } from '#/platform/imageRenderer.types';
import { localAddresses } from '#/platform/localAddresses';
import type { PickedAsset } from '#/platform/pickers.types';
import { photoPref } from '#/ui/prefs/photoPref';
import { readPhoto } from './readPhoto';

/** Owns the copy: it is deleted on failure. */
export async function keepPlace(
  copy: RenderedImage,
  { uri, location }: Pick<PickedAsset, 'uri' | 'location'>,
): Promise<RenderedImage> {
  if (!photoPref().location) return copy;
  try {
    const place = placeOf((await readPhoto(uri)).bytes, location);
    const path = cacheFiles.pathOf(copy.uri);
    if (!place || !path) return copy;
    const bytes = withGps({ ...copy, bytes: await localAddresses.read(copy.uri) }, place);
    return { ...copy, ...(await cacheFiles.write(path, bytes)) };
  } catch (error) {
    await discard(copy);
    throw error;
  }
}
