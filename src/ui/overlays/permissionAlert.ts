/** Explains a refused permission, with a way into the system's settings where there is one. */
import { t } from '#/i18n/t';
import { links } from '#/platform/links';
import { openAppSettings } from '#/ui/links/phoneSettings';
import { Alert } from './dialogs';

export function permissionAlert(title: string, message: string): void {
  const buttons = links.openSettings && [
    { text: t('mob.common.cancel'), style: 'cancel' as const },
    { text: t('mob.attach.openSettings'), onPress: openAppSettings },
  ];
  Alert.alert(title, message, buttons ?? undefined);
}
