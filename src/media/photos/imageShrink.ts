/**
 * The app's four uses of the image renderer. Each writes a new temporary file that the caller owns.
 * They run one at a time, because each decodes a whole picture into memory.
 */
import { createSerial } from '#/base/serial';
import { discard, temporaryPath } from '#/media/files/temporaryFiles';
import { renderImage } from '#/platform/imageRenderer';
import type { RenderedImage, RenderOptions } from '#/platform/imageRenderer.types';
import type { PhotoEdit } from './photoEdit';

export const PHOTO_MAX_SIDE = 1600;
export const PHOTO_QUALITY = 0.8;
const EDITED_SIDE = 4096;
const EDITED_QUALITY = 85;
const SHRINK_QUALITIES = [85, 70, 50];

const inTurn = createSerial();

const render = (uri: string, options: RenderOptions) =>
  inTurn(() => renderImage(uri, options, temporaryPath('image', `photo.${options.format}`)));

export const compress = (uri: string) =>
  render(uri, { maxSide: PHOTO_MAX_SIDE, format: 'webp', quality: PHOTO_QUALITY * 100 });

/** `type` is the picked photo's. Those that can be transparent become WebP, the others JPEG. */
export function renderPhoto(uri: string, edit: PhotoEdit, type = ''): Promise<RenderedImage> {
  const format = /^image\/(png|webp)$/i.test(type) ? 'webp' : 'jpeg';
  return render(uri, { ...edit, maxSide: EDITED_SIDE, format, quality: EDITED_QUALITY });
}

export const reencode = (uri: string, maxSide: number, quality: number) =>
  render(uri, { maxSide, format: 'jpeg', quality });

/**
 * A square JPEG, at a lower quality for as long as it is larger than the target. A format with
 * transparency would let other people's apps show the initials through the photo.
 */
export async function shrink(
  uri: string,
  side: number,
  targetBytes: number,
  attempt = 0,
): Promise<RenderedImage> {
  const quality = SHRINK_QUALITIES[attempt]!;
  const image = await render(uri, { crop: 'square', maxSide: side, format: 'jpeg', quality });
  if (image.size <= targetBytes || attempt === SHRINK_QUALITIES.length - 1) return image;
  await discard(image);
  return shrink(uri, side, targetBytes, attempt + 1);
}
