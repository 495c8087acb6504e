/** Sends one of the phone's contacts with a single number or address, after a confirmation. */
import { t } from '#/i18n/t';
import { encodeContact } from '#/model/bodies/contactBody';
import { readPickedContact } from '#/model/people/readPickedContact';
import { addressBook } from '#/platform/addressBook';
import type { ContactDetails } from '#/platform/addressBook.types';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { needSettings } from './alerts';
import type { AttachTarget } from './types';

/** The first usable number, or else the first usable e-mail address. */
export function contactMessage({ name, phones, emails }: ContactDetails) {
  // The order is the preference: all numbers come before the first address. Each option pairs the
  // text to show with the field to encode.
  const options = [
    ...phones.map((phone) => ({ detail: phone, field: { phone } })),
    ...emails.map((email) => ({ detail: email, field: { email } })),
  ];
  for (const { detail, field } of options) {
    // A contact without a name goes by its detail, so an empty name with the phone '555' is shown
    // and encoded as '555'.
    const shownName = name || detail;
    const body = encodeContact({ name: shownName, ...field });
    // An option that encodeContact gives no body for is passed over, and the next one gets its
    // turn.
    if (body) return { body, name: shownName, detail };
  }
  return undefined;
}

/** Undefined when the user cancelled or was told about a failure. */
async function pickContact(): Promise<ContactDetails | undefined> {
  // Where there is no address book, this ends like a cancelled pick.
  const picked = await addressBook?.pick();
  if (!picked) return undefined;
  try {
    const details = await readPickedContact(picked);
    // A refusal comes back as a value, not as an error, so it gets its own message before the
    // shared return below.
    if (details !== 'denied') return details;
    needSettings(t('mob.attach.permContacts'));
  } catch {
    Alert.alert(t('mob.attach.contactFailedTitle'), t('mob.attach.contactFailed'));
  }
  return undefined;
}

export async function shareContact(target: AttachTarget): Promise<void> {
  const contact = await pickContact();
  // The account may have ended while the picker was open, so this comes before any further alert
  // or question.
  if (!contact || target.signal?.aborted) return;
  const message = contactMessage(contact);
  if (!message) return Alert.alert(t('mob.attach.contactEmptyTitle'), t('mob.attach.contactEmpty'));
  const question = t('mob.attach.contactBody', { name: message.name, detail: message.detail });
  // The question shows the very detail that was encoded, so the user confirms what is sent.
  if (await confirmAsk(t('mob.attach.contactTitle'), question, t('mob.attach.contactSend'))) {
    target.send(message.body);
  }
}
