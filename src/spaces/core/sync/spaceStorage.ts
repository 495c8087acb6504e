/**
 * What the device keeps of its spaces: one outbox for all of them, and for each a cached log and its
 * members' names.
 */
import type { ChatId } from '#/base/ids';
import type { Meta } from '#/engine/device/storedList';
import type { Outbox } from '#/engine/queues.types';
import { createOutbox, SPACE_OUTBOX } from '#/engine/sending/outbox';
import { memberNamesKey } from '#/spaces/core/members/memberNames';

export const createSpaceOutbox = (store: Meta) => createOutbox(store, SPACE_OUTBOX);

export const spaceCacheKey = (chatId: ChatId) => `space:${chatId}`;

/** Removes what is left of a space that the user no longer has. */
export async function forgetSpace(cache: Meta, outbox: Outbox, chatId: ChatId): Promise<void> {
  await Promise.all([
    cache.setMeta(spaceCacheKey(chatId), null),
    cache.setMeta(memberNamesKey(chatId), null),
    outbox.dropChat(chatId),
  ]);
}
