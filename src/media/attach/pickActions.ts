/** The attach actions that produce files: gallery, camera, document and clipboard. */
import { fromB64 } from '#/crypto/bytes';
import { t } from '#/i18n/t';
import { CAMERA_QUALITY } from '#/media/capture/captureMark';
import { clearCapture, markCapture } from '#/media/capture/storedMark';
import { errorIs } from '#/media/errorIs';
import { discard, writeTemporaryFile } from '#/media/files/temporaryFiles';
import { MAX_PICK } from '#/media/photos/photoEdit';
import { IMAGE_TYPES, MAX_UPLOAD } from '#/model/chats/limits';
import { cleanFileName } from '#/model/text/cleanText';
import { cacheFiles } from '#/platform/cacheFiles';
import { clipboard } from '#/platform/clipboard';
import { device } from '#/platform/device';
import { fileExport } from '#/platform/fileExport';
import { pickers } from '#/platform/pickers';
import type { PickedAsset } from '#/platform/pickers.types';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { failed, needSettings, tooBig } from './alerts';
import { savedInstead } from './largeRecording';
import { outgoingFile } from './outgoingFile';
import { sendAsset } from './sendMedia';
import type { AttachTarget } from './types';

/**
 * Passed for photos too, as both kinds go through the same capture call.
 */
const MAX_VIDEO_SECONDS = 60;
const CLIPBOARD_QUALITY = 0.9;

/** Before Android 10 the camera also needs the storage permission. */
const cameraNeedsStorage = (apiLevel: number | null) => apiLevel !== null && apiLevel < 29;

/** Which permission a failed camera start lacked; undefined for any other failure. */
export function cameraRefusal(error: unknown, apiLevel: number | null) {
  if (!errorIs(error, 'ERR_USER_REJECTED_PERMISSIONS', 'User rejected permissions'))
    return undefined;
  // Only the API level decides here: 28 gives 'storage', while 29 and null give 'camera'.
  return cameraNeedsStorage(apiLevel) ? 'storage' : 'camera';
}

const explainRefusal = (refusal: 'camera' | 'storage') =>
  needSettings(t(refusal === 'camera' ? 'mob.attach.permCamera' : 'mob.attach.permCameraStorage'));

/**
 * Hands picked files on, either all together for review or one by one to the chat. Files beyond
 * MAX_PICK reach neither, so they are discarded here.
 */
async function deliver(picked: PickedAsset[], target: AttachTarget): Promise<void> {
  // Older pickers ignore the limit.
  for (const extra of picked.slice(MAX_PICK)) void discard(extra);
  const assets = picked.slice(0, MAX_PICK);
  // A cancelled or failed pick ends here, so a review isn't opened with nothing in it.
  if (assets.length === 0) return;
  if (target.review) return target.review(assets);
  // Waiting for each one keeps the picked order. sendAsset reports its own failures, so one bad
  // file doesn't stop the next.
  for (const asset of assets) await sendAsset(asset, target);
}

export async function pickMedia(target: AttachTarget): Promise<void> {
  // After the alert, the empty list leaves deliver with nothing to do.
  const assets = await pickers.pickMedia(MAX_PICK).catch(() => {
    failed(t('mob.attach.mediaUnreadable'));
    return [];
  });
  await deliver(assets, target);
}

export async function takePhoto(target: AttachTarget, type: PickedAsset['type']): Promise<void> {
  if (!(await pickers.askCamera())) return explainRefusal('camera');
  if (cameraNeedsStorage(device.apiLevel) && !(await fileExport.askGallery())) {
    return explainRefusal('storage');
  }
  // Has to come before the camera opens, since the app may be killed while it is open. The mark
  // also notes captures that look just as recent already, so that the recovery doesn't take one of
  // them for this one.
  await markCapture(target.chatId);
  let assets: PickedAsset[];
  try {
    assets = await pickers.capture(type, {
      quality: CAMERA_QUALITY,
      maxSeconds: MAX_VIDEO_SECONDS,
    });
  } catch (error) {
    const refusal = cameraRefusal(error, device.apiLevel);
    // A permission can turn out to be missing even after both checks above. Other errors go on to
    // the caller.
    if (!refusal) throw error;
    return explainRefusal(refusal);
  } finally {
    // Runs after success, refusal and error alike. It needn't be awaited: clearCapture joins the
    // shared chain of writes at once, and a recording mark made later waits for that chain.
    void clearCapture();
  }
  const [capture] = assets;
  // When savedInstead has dealt with the capture, it isn't sent as well. A cancelled camera gives
  // no asset and passes through deliver without effect.
  if (!capture || !(await savedInstead(capture, target))) await deliver(assets, target);
}

export async function pickFile(target: AttachTarget): Promise<void> {
  const picked = await pickers.pickDocument().catch(() => failed(t('mob.attach.fileUnreadable')));
  if (!picked) return;
  const { uri, size } = picked;
  // A missing size counts as 0 and passes, and so does exactly MAX_UPLOAD.
  if ((size ?? 0) > MAX_UPLOAD) {
    // The target never gets this file, so no release would remove it.
    await discard(picked);
    return tooBig();
  }
  // With || an empty type also falls through to the next source.
  const type = picked.mimeType || cacheFiles.info(uri)?.type || 'application/octet-stream';
  const name = cleanFileName(picked.name || t('mob.attach.fileName'));
  // A picture picked as a document skips photoFile, so it isn't remade during its delivery. It
  // still gets a preview, and with it the delayed clean-up.
  target.sendFile(outgoingFile({ uri, name, type, size, hasPreview: IMAGE_TYPES.includes(type) }));
}

/** A clipboard that can't be read counts as empty. */
export const clipboardHasImage = (): Promise<boolean> => clipboard.hasImage().catch(() => false);

export async function pasteClipboardImage(target: AttachTarget): Promise<void> {
  const [title, body] = [t('mob.attach.clipboardTitle'), t('mob.attach.clipboardBody')];
  if (!(await confirmAsk(title, body, t('mob.attach.clipboardSend')))) return;
  // The picture is expected as a data URI: 'data:image/jpeg;base64,AAAA' gives 'AAAA'. Null, or a
  // text without a comma, gives undefined and ends in the alert below.
  const encoded = (await clipboard.readImage(CLIPBOARD_QUALITY))?.split(',')[1];
  if (!encoded) return failed(t('mob.attach.clipboardFailed'));
  // Android breaks its Base64 into lines.
  const bytes = fromB64(encoded.replace(/\s/g, ''));
  // Checked before the file is written, so a refusal leaves nothing to discard.
  if (bytes.length > MAX_UPLOAD) return tooBig();
  const name = `${t('mob.attach.photoName')}.jpg`;
  const { uri } = await writeTemporaryFile('clip', name, bytes);
  target.sendFile(outgoingFile({ uri, name, type: 'image/jpeg', hasPreview: true }));
}
