/** Offers to save a person to the phone's contacts, where that is possible. */
import { useT } from '#/i18n/t';
import { ListRow } from '#/ui/layout/ListRow';
import { canSaveToPhone, saveToPhoneContacts } from './phoneContacts';

export interface SaveToPhoneRowProps {
  name: string;
  /** What the person was found by. */
  value: string;
}

export function SaveToPhoneRow({ name, value }: SaveToPhoneRowProps) {
  const t = useT();
  if (!canSaveToPhone(value)) return null;
  return (
    <ListRow
      icon="contact"
      tone="accent"
      title={t('mob.contacts.saveToPhone')}
      onPress={() => void saveToPhoneContacts(name, value)}
    />
  );
}
