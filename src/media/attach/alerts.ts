/** What the user is told when something can't be attached. */
import { t } from '#/i18n/t';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { links } from '#/platform/links';
import { Alert } from '#/ui/overlays/dialogs';

export const MAX_UPLOAD_MB = Math.round(MAX_UPLOAD / (1024 * 1024));

export const failed = (message: string = t('mob.attach.sendFailedBody')) =>
  Alert.alert(t('mob.attach.sendFailedTitle'), message);

export const tooBig = () => failed(t('shared.file.tooBig', { mb: MAX_UPLOAD_MB }));

/** Explains a refused permission, with a way into the system's settings where there is one. */
export function needSettings(message: string): void {
  const { openSettings } = links;
  const buttons = openSettings && [
    { text: t('mob.common.cancel'), style: 'cancel' as const },
    // When the settings can't be opened, the message has still told the user what to do.
    { text: t('mob.attach.openSettings'), onPress: () => void openSettings('app').catch(() => {}) },
  ];
  Alert.alert(t('mob.attach.permTitle'), message, buttons ?? undefined);
}
