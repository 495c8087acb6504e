/** The questions and messages around picking a phone contact and matching the address book. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { permissionAlert } from '#/ui/overlays/permissionAlert';
import { toast } from '#/ui/overlays/toast';
import type { ContactDiscovery } from './contactDiscovery';
import { type PickError, pickPhoneContact } from './phoneContacts';

const PICK_ERRORS: Record<PickError, TextKey> = {
  denied: 'mob.contacts.syncDenied',
  none: 'mob.contacts.pickNone',
  failed: 'mob.contacts.errFailed',
};

export const contactsAlert = (key: TextKey) => Alert.alert(t('mob.contacts.title'), t(key));

const deniedDialog = () => permissionAlert(t('mob.contacts.title'), t('mob.contacts.syncDenied'));

/** The text to look up, or undefined when the user cancelled or has been told about a failure. */
export async function pickContactText({ offerSettings = false } = {}): Promise<string | undefined> {
  const picked = await pickPhoneContact();
  if (!picked || 'text' in picked) return picked?.text;
  if (picked.error === 'denied' && offerSettings) deniedDialog();
  else contactsAlert(PICK_ERRORS[picked.error]);
  return undefined;
}

/** No number leaves the phone before the user has agreed once. */
export async function startMatching({ matched, busy, sync }: ContactDiscovery): Promise<void> {
  if (busy) return;
  if (!matched && !(await confirmAsk(t('mob.contacts.syncTitle'), t('mob.contacts.syncBody')))) {
    return;
  }
  const { result, count } = await sync();
  if (result === 'denied') deniedDialog();
  else if (result === 'limit') contactsAlert('mob.contacts.syncLimit');
  else if (result === 'failed') contactsAlert('mob.contacts.syncFailed');
  else if (count > 0) toast(t('mob.contacts.syncDone', { n: count }));
  else if (result === 'ok') contactsAlert('mob.contacts.syncNone');
}

export async function stopMatching({ clear }: ContactDiscovery): Promise<void> {
  const label = t('mob.contacts.menuSyncOff');
  const body = t('shared.delete.contactMatches');
  if (await confirmAsk(label, body, label, { destructive: true })) await clear();
}
