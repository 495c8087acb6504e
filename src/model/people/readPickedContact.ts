/** Reads the contact that the user picked, asking for the permission only if the phone needs it. */
import { addressBook } from '#/platform/addressBook';
import type { ContactDetails, PickedContact } from '#/platform/addressBook.types';

export async function readPickedContact(picked: PickedContact): Promise<ContactDetails | 'denied'> {
  try {
    return await picked.read();
  } catch {
    // Some phones give a picked contact's details only with the contacts permission.
    return (await addressBook?.askPermission()) ? picked.read() : 'denied';
  }
}
