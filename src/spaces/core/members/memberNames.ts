/**
 * The names of everybody whom this device has seen in a space. The server names only the present
 * members, but the entries of former ones stay.
 */
import type { ChatId } from '#/base/ids';
import { createStoredList, isStoredEntry, type Meta } from '#/engine/device/storedList';
import type { SpaceMember } from '#/net/records';

export type MemberName = Pick<SpaceMember, 'userId' | 'name'>;

export const memberNamesKey = (chatId: ChatId) => `space-names:${chatId}`;

/** Gives all names that are known after adding those of the given members. */
export async function rememberNames(
  store: Meta,
  chatId: ChatId,
  members: readonly MemberName[],
): Promise<MemberName[]> {
  const { change, list } = createStoredList<MemberName>(
    store,
    memberNamesKey(chatId),
    isStoredEntry,
    'invalid member names',
  );
  await change((known) => {
    const current = new Map(members.map(({ userId, name }) => [userId, name]));
    const kept = known.filter(({ userId, name }) => (current.get(userId) || name) === name);
    const keptIds = new Set(kept.map(({ userId }) => userId));
    const added = members.filter(({ userId, name }) => name && !keptIds.has(userId));
    return [...kept, ...added.map(({ userId, name }) => ({ userId, name }))];
  });
  return list();
}
