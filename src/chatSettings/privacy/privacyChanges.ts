/** Saves privacy choices. A change that can lose messages or move them is confirmed first. */
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import type { EncryptionHandlers } from '#/chatSettings/types';
import { t } from '#/i18n/t';
import { deviceWarning, serverWarning, shortensRetention } from '#/model/chats/chatSettingTexts';
import { directE2eeError, groupE2eeError } from '#/model/chats/refusals';
import type { StorageChoice } from '#/model/records';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';

/**
 * The part of the view these functions need, so a caller can pass a small object without the
 * sheet's other state.
 */
type Saving = Pick<SettingsView, 'chat' | 'settings' | 'run'>;

export async function changeStorage({ chat, settings, run }: Saving, choice: StorageChoice | null) {
  // Compares where messages will really be kept, not the option picked. If the chat is on the
  // device and the general setting is "server", choosing null moves it and asks; choosing "device"
  // changes nothing and saves directly.
  const toDevice = (choice ?? settings.general) === 'device';
  if (toDevice !== chat.deviceOnly) {
    const title = t(toDevice ? 'mob.sheet.confirmDeviceTitle' : 'mob.settings.storeOnServerTitle');
    const warning = toDevice ? deviceWarning(chat.type === 'group') : serverWarning();
    if (!(await confirmAsk(title, warning))) return;
  }
  // Saves the choice as made: null stays null, so the chat goes on following the general setting.
  await run(() => settings.onStorage(choice));
}

export async function changeRetention({ chat, settings, run }: Saving, seconds: number | null) {
  // Measured against the period in effect. The ?? replaces only a missing period, so a 0 is kept
  // as it is.
  if (shortensRetention(chat.effRetention, seconds ?? settings.generalRetention)) {
    const title = t('shared.copy.retentionConfirmTitle');
    const warning = t('shared.copy.retentionConfirm');
    if (!(await confirmAsk(title, warning, undefined, { destructive: true }))) return;
  }
  await run(() => settings.onRetention(seconds));
}

export async function enableEncryption({ chat, run }: Saving, e2ee: EncryptionHandlers) {
  const isGroup = chat.type === 'group';
  const warning = t(isGroup ? 'shared.groupE2ee.confirm' : 'mob.sheet.e2eeConfirmBody');
  if (!(await confirmAsk(t('mob.sheet.e2eeConfirmTitle'), warning, t('mob.sheet.enable')))) return;
  // The error function may find no specific reason; the alert then uses the general text for a
  // failed save.
  await run(e2ee.enable, (error) => {
    const reason = isGroup ? groupE2eeError(error) : directE2eeError(error);
    Alert.alert(t('mob.sheet.e2eeFailedTitle'), reason ?? t('mob.sheet.failedSave'));
  });
}
