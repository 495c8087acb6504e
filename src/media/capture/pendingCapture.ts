/**
 * Brings back a capture that outlived the app: from the picker's pending result or, when that is
 * lost too, from the file that the camera left. Captures that aren't offered are deleted.
 */
import type { ChatId, UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import { lockStamp } from '#/lock/appLock';
import { discard } from '#/media/files/temporaryFiles';
import { looksLikeJpeg } from '#/media/metadata/containers';
import { reencode } from '#/media/photos/imageShrink';
import { cacheFiles } from '#/platform/cacheFiles';
import { pickers } from '#/platform/pickers';
import type { PendingPick, PickedAsset } from '#/platform/pickers.types';
import { Alert } from '#/ui/overlays/dialogs';
import { CAMERA_QUALITY, type CaptureMark, decideCapture, pickCapturedFile } from './captureMark';
import { clearCapture, markAtStart, pickerFiles } from './storedMark';

export interface PendingCapture {
  chatId: ChatId;
  asset: PickedAsset;
}

const RECOVERED_PHOTO_SIDE = 8192;

let isTaken = false;

const discardAll = (files: { uri: string }[]) => Promise.all(files.map(discard));

/** Removes the captures since the mark, apart from the excepted one and the one it returns. */
async function leftCapture(mark: CaptureMark | undefined, userId: UserId, exceptUri?: string) {
  const exceptName = exceptUri?.split('/').at(-1);
  const files = (await pickerFiles()).filter(({ name }) => name !== exceptName);
  const { offer, remove } = pickCapturedFile(mark, files, userId, Date.now());
  await discardAll(remove);
  return offer;
}

/** Does what the picker would have done with the camera's file. Undefined when it is no photo. */
async function recoveredPhoto(file: {
  uri: string;
  size: number;
}): Promise<PickedAsset | undefined> {
  // A file that can't be read or re-encoded right now is still offered, as it is.
  const start = await cacheFiles.readStart(file.uri, 3).catch(() => undefined);
  if (start && !looksLikeJpeg(start)) {
    await discard(file);
    return undefined;
  }
  const quality = Math.round(CAMERA_QUALITY * 100);
  const copy = await reencode(file.uri, RECOVERED_PHOTO_SIDE, quality).catch(() => undefined);
  const isUsable = copy !== undefined && Math.min(copy.size, copy.width, copy.height) > 0;
  await discard(isUsable ? file : copy);
  const { uri, size, width, height } = isUsable ? copy : { ...file, width: 0, height: 0 };
  return { uri, width, height, type: 'image', mimeType: 'image/jpeg', fileSize: size };
}

/** It stays marked until the user has decided about it. */
async function undecidedRecording(mark: CaptureMark | undefined, userId: UserId) {
  const file = mark?.recording ? await leftCapture(mark, userId) : undefined;
  if (!mark || !file) return undefined;
  const { uri, size } = file;
  const asset = { uri, width: 0, height: 0, type: 'video', fileSize: size } as const;
  return { chatId: mark.chatId, asset };
}

/** Acts once per process. */
export async function takePendingCapture(userId: UserId): Promise<PendingCapture | undefined> {
  if (isTaken) return undefined;
  isTaken = true;
  const mark = await markAtStart();
  const recording = await undecidedRecording(mark, userId);
  if (recording) return recording;
  // Without the picker's result, the file that the camera left may still be found.
  const result = await pickers.pendingResult().catch((): PendingPick => ({ kind: 'none' }));
  await clearCapture();
  const assets = result.kind === 'assets' ? result.assets : [];
  const outcome = { ...result, count: assets.length };
  const decision = decideCapture(mark, outcome, userId, Date.now());
  const resumed = decision.action === 'resume' ? assets[0] : undefined;
  await discardAll(assets.filter((asset) => asset !== resumed));
  const left = await leftCapture(mark, userId, resumed?.uri);
  if (left && assets.length > 0) await discard(left);
  const asset = assets.length > 0 ? resumed : left && (await recoveredPhoto(left));
  return mark && asset && { chatId: mark.chatId, asset };
}

/** "later" when the app locked while the question was open. */
export function askAboutRecovered(name: string): Promise<'send' | 'delete' | 'later'> {
  const asked = lockStamp();
  return new Promise((resolve) => {
    const answer = (choice: 'send' | 'delete') => () =>
      resolve(lockStamp() === asked ? choice : 'later');
    Alert.alert(
      t('mob.attach.recoveredTitle'),
      t('mob.attach.recoveredBody', { name }),
      [
        { text: t('mob.attach.recoveredDelete'), style: 'destructive', onPress: answer('delete') },
        { text: t('mob.attach.recoveredSend'), onPress: answer('send') },
      ],
      { cancelable: false },
    );
  });
}
