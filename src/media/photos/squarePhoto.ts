/** Picks a profile or group picture and makes it small enough to upload. */
import { t } from '#/i18n/t';
import { errorIs } from '#/media/errorIs';
import { discard } from '#/media/files/temporaryFiles';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { cacheFiles } from '#/platform/cacheFiles';
import { IMAGE_UNREADABLE, unreadableImage } from '#/platform/imagePlan';
import { pickers } from '#/platform/pickers';
import type { PickedAsset } from '#/platform/pickers.types';
import { shrink } from './imageShrink';

const MIB = 1024 * 1024;
/**
 * The limit for a picture that goes as it was picked. A file of exactly this size still passes,
 * and the error text shows it as 2 MB.
 */
export const MAX_PHOTO = 2 * MIB;
export const PHOTO_SIDE = 640;
export const PHOTO_TARGET_BYTES = MIB;
const PICK_QUALITY = 0.5;

export interface SquarePhoto {
  /** `bytesOf(body)` gives its bytes. */
  body: { uri: string };
  type: string;
  /** Removes the temporary file. Call it after a failed upload too. */
  done(): void;
}

export const photoTooLarge = () =>
  Object.assign(new Error('photo too large'), { code: 'too_large' });

/**
 * Takes any thrown value, null included. A status from the server and a code set on the device
 * lead to the same text, so a picture refused before the upload reads like one refused after it.
 */
export function photoFailedText(error: unknown): string {
  const status = (error as { status?: unknown } | null | undefined)?.status;
  if (status === 413 || errorIs(error, 'too_large')) {
    return t('shared.photo.tooLarge', { mb: MAX_PHOTO / MIB });
  }
  if (status === 415 || errorIs(error, 'invalid_image') || errorIs(error, IMAGE_UNREADABLE)) {
    return t('shared.photo.unsupported');
  }
  return saveFailedText(error);
}

async function asPicked({ uri, fileSize, mimeType }: PickedAsset): Promise<SquarePhoto> {
  // With `||`, a reported size of 0 also falls through to the size on disk. If neither is known
  // the size counts as 0 and the picture passes.
  if ((fileSize || cacheFiles.info(uri)?.size || 0) > MAX_PHOTO) {
    await discard(uri);
    throw photoTooLarge();
  }
  // Here the picked file itself is the body, so it must stay until `done`.
  return { body: { uri }, type: mimeType ?? 'image/jpeg', done: () => void discard(uri) };
}

/** Null when the user cancels. `photoFailedText` explains its failures. */
export async function pickSquarePhoto(): Promise<SquarePhoto | null> {
  const picked = await pickers.pickSquare(PICK_QUALITY).catch((error) => {
    throw unreadableImage(error);
  });
  if (!picked) return null;
  try {
    const small = await shrink(picked.uri, PHOTO_SIDE, PHOTO_TARGET_BYTES);
    await discard(picked.uri);
    return { body: { uri: small.uri }, type: small.mime, done: () => void discard(small) };
  } catch (error) {
    // Only an unreadable picture is refused outright. After any other failure, such as too little
    // memory, the picked file may still go if it is within `MAX_PHOTO`.
    if (!errorIs(error, IMAGE_UNREADABLE)) return asPicked(picked);
    await discard(picked.uri);
    throw error;
  }
}
