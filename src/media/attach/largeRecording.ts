/**
 * A recording from the camera that is too large to send. It exists nowhere else, so the user can
 * save it to the gallery before it is deleted.
 */
import { t } from '#/i18n/t';
import { clearCapture, markRecording } from '#/media/capture/storedMark';
import { requireGallery, SavePermissionError } from '#/media/files/attachments';
import { discard } from '#/media/files/temporaryFiles';
import { MAX_UPLOAD, wholeMb } from '#/model/chats/limits';
import { fileExport } from '#/platform/fileExport';
import type { PickedAsset } from '#/platform/pickers.types';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { needSettings } from './alerts';
import type { AttachTarget } from './types';

export const isTooLarge = ({ type, fileSize = 0 }: PickedAsset, maxBytes = MAX_UPLOAD) =>
  type === 'video' && fileSize > maxBytes;

/** False also when the account ends while the question is open. */
const wantsToSave = (maxBytes: number) =>
  new Promise<boolean>((resolve) =>
    Alert.alert(
      t('mob.attach.sendFailedTitle'),
      t('shared.file.tooBig', { mb: wholeMb(maxBytes) }),
      [
        {
          text: t('mob.attach.recoveredDelete'),
          style: 'destructive',
          onPress: () => resolve(false),
        },
        { text: t('mob.viewer.save'), onPress: () => resolve(true) },
      ],
      { cancelable: false, onDismiss: () => resolve(false) },
    ),
  );

/** True when saved. The user is told about a failure. */
async function save({ uri, fileName = '', fileSize = 0 }: PickedAsset): Promise<boolean> {
  try {
    await requireGallery();
    await fileExport.addToGallery({ uri, name: fileName, size: fileSize });
  } catch (error) {
    if (error instanceof SavePermissionError) needSettings(t('mob.chat.permGallery'));
    else Alert.alert(t('mob.chat.saveFailedTitle'), t('mob.chat.saveFailedBody'));
    return false;
  }
  toast(t('mob.chat.savedGallery'));
  return true;
}

/**
 * False if the chat takes the recording. Otherwise the user is asked, and again after a failure, until
 * it is saved or given up. Nothing is asked after the end of the target's account.
 */
export async function savedInstead(
  recording: PickedAsset,
  { chatId, signal, maxBytes }: AttachTarget,
): Promise<boolean> {
  const limit = maxBytes?.() ?? MAX_UPLOAD;
  if (!isTooLarge(recording, limit)) return false;
  markRecording(chatId, recording.uri);
  while (!signal?.aborted && (await wantsToSave(limit))) {
    if (await save(recording)) break;
  }
  await Promise.all([discard(recording), clearCapture()]);
  return true;
}
