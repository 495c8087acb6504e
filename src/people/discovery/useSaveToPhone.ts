/** The action that saves a person to the phone's contacts, if their number or address is known. */
import type { UserId } from '#/base/ids';
import { useLoad } from '#/ui/state/useLoad';
import { canSaveToPhone, saveToPhoneContacts } from './phoneContacts';

export type KnownFor = (userId: UserId) => Promise<string | undefined>;

export function useSaveToPhone(
  knownFor: KnownFor,
  userId: UserId | undefined,
  name: string,
): (() => void) | undefined {
  const { value } = useLoad(userId ? () => knownFor(userId) : undefined, [knownFor, userId]);
  return canSaveToPhone(value) ? () => void saveToPhoneContacts(name, value) : undefined;
}
