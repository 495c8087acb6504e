/**
 * Decides what is sent for a photo: the picked bytes, a converted or compressed copy, or a copy
 * without its location. Unless the user keeps locations, a photo that can't be cleaned is refused.
 */
import { animated, isHeic, kindOf } from '#/media/metadata/containers';
import { placeOf } from '#/media/metadata/locationBlock';
import { scrubGps } from '#/media/metadata/scrubGps';
import { type EncodedPhoto, withGps } from '#/media/metadata/withGps';
import type { Coordinates } from '#/platform/pickers.types';
import type { PhotoPrefs } from '#/ui/prefs/photoPref';

export interface PreparedPhoto {
  bytes: Uint8Array;
  /** Set when the bytes are in a new format. */
  mime?: string;
}

/** `location` is the source photo's, for when we can't read its metadata ourselves. */
export type Encoder = () => Promise<EncodedPhoto & { location?: Coordinates }>;

/** Whether the photo's own size counts. Any other is sent as a small copy, however large it is. */
export const keepsSize = (mime: string, { compress }: PhotoPrefs) =>
  mime === 'image/gif' || (!compress && !/^image\/hei[cf]$/i.test(mime));

/**
 * Undefined means that the picked file goes unchanged. The encoder runs at most once. `isPart` says
 * that `bytes` is only the start of a photo that is too large to be sent itself.
 */
export async function preparePhoto(
  bytes: Uint8Array,
  prefs: PhotoPrefs,
  encode: Encoder,
  isPart = false,
): Promise<PreparedPhoto | undefined> {
  const kind = kindOf(bytes);
  if (kind === 'gif') return undefined;
  // A failed encoder only means that there is no copy; each case below decides what follows.
  const tryEncode = () => encode().catch(() => undefined);
  function asCopy(copy: Awaited<ReturnType<Encoder>>): PreparedPhoto {
    const place = prefs.location ? placeOf(bytes, copy.location) : undefined;
    return { bytes: place ? withGps(copy, place) : copy.bytes, mime: copy.mime };
  }

  if (!kind && isHeic(bytes)) {
    const converted = await tryEncode();
    if (!converted) throw new Error('the HEIC photo could not be converted');
    return asCopy(converted);
  }

  const compresses = prefs.compress && !animated(bytes, kind);
  const copy = compresses ? await tryEncode() : undefined;
  if (copy && (isPart || copy.bytes.length < bytes.length)) return asCopy(copy);
  if (isPart && compresses) throw new Error('the photo could not be made smaller');
  // The engine refuses a file of this size.
  if (isPart || prefs.location) return undefined;

  const scrubbed = scrubGps(bytes);
  if (scrubbed) return scrubbed.changed ? { bytes: scrubbed.bytes } : undefined;
  const reencoded = compresses ? copy : await tryEncode();
  if (!reencoded) throw new Error('the location cannot be removed from this photo');
  return asCopy(reencoded);
}
