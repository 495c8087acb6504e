/**
 * The keys under which single chats are sealed in the store. They lie outside the database, so
 * that deleting one makes every trace of its chat unreadable, and never leave this device.
 */
import { SCOPE, scopedName, secureNamePart } from '#/base/serverList';
import { secureStore } from '#/platform/secureStore';
import type { ChatKeyring } from './types';

const ONLY_HERE = { onlyWhileUnlocked: true };

export function chatKeyring(accountId: string, scope = SCOPE): ChatKeyring {
  const entry = (chatId: string) =>
    scopedName(`qm-ck-${secureNamePart(accountId)}-${secureNamePart(chatId)}`, scope);
  return {
    get: (chatId) => secureStore.get(entry(chatId), ONLY_HERE),
    set: (chatId, key) => secureStore.set(entry(chatId), key, ONLY_HERE),
    delete: (chatId) => secureStore.delete(entry(chatId), ONLY_HERE),
  };
}
