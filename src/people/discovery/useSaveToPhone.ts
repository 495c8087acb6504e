/** The action that saves a person to the phone's contacts, if their number or address is known. */
import { useLoad } from '#/ui/state/useLoad';
import { canSaveToPhone, saveToPhoneContacts } from './phoneContacts';

export type KnownFor = (userId: string) => Promise<string | undefined>;

export function useSaveToPhone(
  knownFor: KnownFor,
  userId: string | undefined,
  name: string,
): (() => void) | undefined {
  const { value } = useLoad(userId ? () => knownFor(userId) : undefined, [knownFor, userId]);
  return canSaveToPhone(value) ? () => void saveToPhoneContacts(name, value) : undefined;
}
