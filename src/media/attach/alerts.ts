/** What the user is told when something can't be attached. */
import { t } from '#/i18n/t';
import { MAX_UPLOAD, wholeMb } from '#/model/chats/limits';
import { Alert } from '#/ui/overlays/dialogs';
import { permissionAlert } from '#/ui/overlays/permissionAlert';

export const MAX_UPLOAD_MB = wholeMb(MAX_UPLOAD);

/**
 * The default text is looked up at each call, not once on import.
 */
export const failed = (message: string = t('mob.attach.sendFailedBody')) =>
  Alert.alert(t('mob.attach.sendFailedTitle'), message);

/**
 * Names the general limit; the alert for a chat's own maxBytes is built in largeRecording.ts.
 */
export const tooBig = () => failed(t('shared.file.tooBig', { mb: MAX_UPLOAD_MB }));

export const needSettings = (message: string) =>
  permissionAlert(t('mob.attach.permTitle'), message);
