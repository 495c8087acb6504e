/** Turns the picture parts of an office file into data addresses, within fixed memory limits. */
import { toB64 } from '#/crypto/bytes';
import type { OfficePackage } from '#/preview/readers/office/officePackage';
import { emfBitmap } from './emfBitmap';
import { pictureInfo } from './pictureInfo';

export interface EmbeddedPicture {
  src: string;
  width: number;
  height: number;
}

/** Null for a picture that is missing, of an unknown format or over a limit. */
export type PictureLookup = (path: string | undefined) => EmbeddedPicture | null;

export const MAX_PICTURE_BYTES = 2 * 1024 * 1024;
export const MAX_PICTURES_BYTES = 6 * 1024 * 1024;
export const MAX_PICTURES = 30;
const MAX_PIXELS = 24_000_000;

export function pictures(office: OfficePackage): PictureLookup {
  const answers = new Map<string, EmbeddedPicture | null>();
  let lookups = 0;
  let acceptedBytes = 0;

  function load(path: string): EmbeddedPicture | null {
    const bytes = office.bytes(path, MAX_PICTURE_BYTES);
    if (!bytes) return null;
    const data = emfBitmap(bytes) ?? bytes;
    const info = acceptedBytes + data.length <= MAX_PICTURES_BYTES ? pictureInfo(data) : null;
    if (!info) return null;
    const { mime, width, height } = info;
    if (width === 0 || height === 0 || width * height > MAX_PIXELS) return null;
    acceptedBytes += data.length;
    return { src: `data:${mime};base64,${toB64(data)}`, width, height };
  }

  return (path) => {
    // A repeated picture counts again, because the view decodes it again.
    if (!path || lookups++ >= MAX_PICTURES) return null;
    if (!answers.has(path)) answers.set(path, load(path));
    return answers.get(path) ?? null;
  };
}
