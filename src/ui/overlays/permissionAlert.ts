/** Explains a refused permission, with a way into the system's settings where there is one. */
import { t } from '#/i18n/t';
import { links } from '#/platform/links';
import { Alert } from './dialogs';

export function permissionAlert(title: string, message: string): void {
  const { openSettings } = links;
  const buttons = openSettings && [
    { text: t('mob.common.cancel'), style: 'cancel' as const },
    // When the settings can't be opened, the message has still told the user what to do.
    { text: t('mob.attach.openSettings'), onPress: () => void openSettings('app').catch(() => {}) },
  ];
  Alert.alert(title, message, buttons ?? undefined);
}
