/**
 * A recording from the camera that is too large to send. It exists nowhere else, so the user can
 * save it to the gallery before it is deleted.
 */
import { t } from '#/i18n/t';
import { requireGallery, SavePermissionError } from '#/media/files/attachments';
import { discard } from '#/media/files/temporaryFiles';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { fileExport } from '#/platform/fileExport';
import type { PickedAsset } from '#/platform/pickers.types';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { MAX_UPLOAD_MB, needSettings } from './alerts';

export const isTooLarge = ({ type, fileSize = 0 }: PickedAsset) =>
  type === 'video' && fileSize > MAX_UPLOAD;

/** False also when the account ends while the question is open. */
const wantsToSave = () =>
  new Promise<boolean>((resolve) =>
    Alert.alert(
      t('mob.attach.sendFailedTitle'),
      t('shared.file.tooBig', { mb: MAX_UPLOAD_MB }),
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
 * Asks again after a failure, until the recording is saved or given up. `signal` is the account's,
 * and nothing is asked after its end.
 */
export async function offerToGallery(recording: PickedAsset, signal?: AbortSignal): Promise<void> {
  while (!signal?.aborted && (await wantsToSave())) {
    if (await save(recording)) break;
  }
  await discard(recording);
}
