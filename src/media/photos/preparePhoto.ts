/**
 * Decides what is sent for a photo: the picked bytes, a converted or compressed copy, or a copy
 * without its location. Unless the user keeps locations, a photo that can't be cleaned is refused.
 */
import { animated, isHeic, kindOf } from '#/media/metadata/containers';
import { gpsFromCoordinates, readGps } from '#/media/metadata/locationBlock';
import { scrubGps } from '#/media/metadata/scrubGps';
import { type EncodedPhoto, withGps } from '#/media/metadata/withGps';
import type { Coordinates } from '#/platform/pickers.types';
import type { PhotoPrefs } from '#/ui/prefs/photoPref';

export interface PreparedPhoto {
  bytes: Uint8Array;
  /** Set when the bytes are in a new format. */
  mime?: string;
}

/** `location` is the source photo's, for formats whose metadata we can't read ourselves. */
export type Encoder = () => Promise<EncodedPhoto & { location?: Coordinates }>;

const asCopy = (photo: EncodedPhoto, block?: Uint8Array): PreparedPhoto => ({
  bytes: block ? withGps(photo, block) : photo.bytes,
  mime: photo.mime,
});

/** Undefined means that the picked file goes unchanged. The encoder runs at most once. */
export async function preparePhoto(
  bytes: Uint8Array,
  prefs: PhotoPrefs,
  encode: Encoder,
): Promise<PreparedPhoto | undefined> {
  const kind = kindOf(bytes);
  if (kind === 'gif') return undefined;
  // A failed encoder only means that there is no copy; each case below decides what follows.
  const tryEncode = () => encode().catch(() => undefined);

  if (!kind && isHeic(bytes)) {
    const converted = await tryEncode();
    if (!converted) throw new Error('the HEIC photo could not be converted');
    const place = prefs.location ? converted.location : undefined;
    return asCopy(converted, place && gpsFromCoordinates(place));
  }

  const compresses = prefs.compress && !animated(bytes, kind);
  const copy = compresses ? await tryEncode() : undefined;
  if (copy && copy.bytes.length < bytes.length) {
    return asCopy(copy, prefs.location ? readGps(bytes) : undefined);
  }
  if (prefs.location) return undefined;

  const scrubbed = scrubGps(bytes);
  if (scrubbed) return scrubbed.changed ? { bytes: scrubbed.bytes } : undefined;
  const reencoded = compresses ? copy : await tryEncode();
  if (!reencoded) throw new Error('the location cannot be removed from this photo');
  return asCopy(reencoded);
}
