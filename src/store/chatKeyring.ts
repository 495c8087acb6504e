/**
 * The per-chat encryption keys of the store. They are kept outside the database, so deleting one
 * makes all remains of its chat unreadable. They never leave this device.
 */
import type { ChatId } from '#/base/ids';
import { SCOPE, scopedName, secureNamePart } from '#/base/serverList';
import { secureStore } from '#/platform/secureStore';
import type { ChatKeyring } from './types';

const ONLY_HERE = { onlyWhileUnlocked: true };

export function chatKeyring(accountId: string, scope = SCOPE): ChatKeyring {
  const entry = (chatId: ChatId) =>
    scopedName(`qm-ck-${secureNamePart(accountId)}-${secureNamePart(chatId)}`, scope);
  return {
    get: (chatId) => secureStore.get(entry(chatId), ONLY_HERE),
    set: (chatId, key) => secureStore.set(entry(chatId), key, ONLY_HERE),
    delete: (chatId) => secureStore.delete(entry(chatId), ONLY_HERE),
  };
}
