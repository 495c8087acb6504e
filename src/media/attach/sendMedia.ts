/** Hands photos, videos and other local files to the engine. Every failure ends in an alert. */
import type { OutgoingFile } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { extOf } from '#/media/files/fileNames';
import { discard, writeTemporaryFile } from '#/media/files/temporaryFiles';
import { MAX_UPLOAD } from '#/model/chats/limits';
import type { SharedFile } from '#/model/files/incomingShare';
import { cleanFileName } from '#/model/text/cleanText';
import type { PickedAsset } from '#/platform/pickers.types';
import { failed, tooBig } from './alerts';
import { isTooLarge, savedInstead } from './largeRecording';
import { type FileDetails, outgoingFile } from './outgoingFile';
import { photoFile } from './photoFile';
import type { AttachTarget, FileTarget, ReviewedMedia } from './types';

function detailsOf({ uri, type: kind, mimeType, fileName, fileSize }: PickedAsset): FileDetails {
  const isVideo = kind === 'video';
  const type = mimeType ?? (isVideo ? 'video/mp4' : 'image/jpeg');
  const defaultName = t(isVideo ? 'mob.attach.videoName' : 'mob.attach.photoName');
  const name = fileName || `${defaultName}.${extOf(type, isVideo)}`;
  return { uri, name, type, size: fileSize, hasPreview: !isVideo };
}

/** Undefined when the asset was refused; its file is gone then, and the user was told. */
async function accept(asset: PickedAsset): Promise<FileDetails | undefined> {
  const details = detailsOf(asset);
  if (!isTooLarge(asset)) return details;
  await discard(asset);
  tooBig();
  return undefined;
}

export async function sendAsset(
  asset: PickedAsset,
  target: FileTarget,
  caption?: string,
  batch?: string,
): Promise<void> {
  try {
    const details = await accept(asset);
    if (!details) return;
    const isVideo = asset.type === 'video';
    const file = isVideo ? outgoingFile(details) : photoFile(details, asset.location);
    target.sendFile({ ...file, ...(batch && { batch }) }, caption);
  } catch {
    failed();
  }
}

/** Several items go as one album, in their order. */
export async function sendReviewed(items: readonly ReviewedMedia[], target: FileTarget) {
  const batch = items.length > 1 ? `${Date.now()}-${items[0]?.asset.uri}` : undefined;
  for (const { asset, caption } of items) await sendAsset(asset, target, caption, batch);
}

export async function sendRecovered(asset: PickedAsset, target: AttachTarget): Promise<void> {
  if (!(await savedInstead(asset, target))) await sendAsset(asset, target);
}

/** Files from another app keep their bytes and metadata. */
export async function sendSharedFiles(files: readonly SharedFile[], target: FileTarget) {
  for (const { uri, name, type, size } of files) {
    if (size > MAX_UPLOAD) {
      await discard({ uri });
      tooBig();
      continue;
    }
    try {
      const sentName = cleanFileName(name || t('mob.attach.fileName'));
      target.sendFile(outgoingFile({ uri, name: sentName, type, size }));
    } catch {
      await discard({ uri });
      failed();
    }
  }
}

/** Sends a text that is too long for a message as a file. False when it wasn't accepted. */
export async function sendTextFile(
  text: string,
  name: string,
  send: (file: OutgoingFile) => boolean,
): Promise<boolean> {
  try {
    const { uri } = await writeTemporaryFile('unsent', name, text);
    return send(outgoingFile({ uri, name, type: 'text/plain' }));
  } catch {
    failed();
    return false;
  }
}
