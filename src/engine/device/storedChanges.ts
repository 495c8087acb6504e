/**
 * What happened to messages after this device stored them: the server hands deletions, reactions
 * and edits over as a list, which may be acknowledged once it stands in the store.
 */

import { storedAt, withReaction } from '#/engine/reactions/storedReactions';
import type { Conversation, KeptMessage } from '#/model/records';
import type { MessageChange } from '#/net/types';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { deletedCopy, storePlaceholders } from './placeholders';

type MayDelete = (userId: string, message: KeptMessage) => boolean;

/** Senders, and outside direct chats also the owner and admins. */
export function mayDeleteIn(chat: Conversation): MayDelete {
  return (userId, message) => {
    if (message.kind === 'system') return false;
    if (message.senderId === userId) return true;
    const role = chat.members.find((member) => member.userId === userId)?.role;
    return chat.kind !== 'direct' && (role === 'owner' || role === 'admin');
  };
}

function changed(message: KeptMessage, change: MessageChange, mayDelete: MayDelete): KeptMessage {
  if (change.kind === 'delete') {
    const allowed = !message.deleted && mayDelete(change.userId, message);
    return allowed ? deletedCopy(message) : message;
  }
  // Pulled when it was deleted already: what came before that is on the list all the same.
  if (message.deleted) return message;
  // Reactions and edits of sealed messages travel sealed: anything else is not from their people.
  if (message.enc) return message;
  if (change.kind === 'react' && change.emoji) {
    return withReaction(message, change.userId, change.emoji, change.on === true);
  }
  return change.kind === 'edit' ? { ...message, body: change.body ?? '', edited: true } : message;
}

/** Gives the stored messages that the batch speaks of, as they are now. */
export function applyChanges(
  store: LocalStore,
  chatId: string,
  changes: readonly MessageChange[],
  mayDelete: MayDelete,
): Promise<KeptMessage[]> {
  return withRows(chatId, async () => {
    // If the last try failed half-way, its placeholders must be back before they are looked up.
    await storePlaceholders(store, chatId);
    const messages = new Map<number, KeptMessage>();
    for (const change of changes.toSorted((a, b) => a.seq - b.seq)) {
      const target =
        messages.get(change.messageSeq) ??
        (await storedAt(store, chatId, change.messageId, change.messageSeq));
      if (!target) continue;
      messages.set(change.messageSeq, changed(target, change, mayDelete));
    }
    const rows = [...messages.values()];
    const placeholders = rows.filter(({ deleted }) => deleted);
    const others = rows.filter(({ deleted }) => !deleted);
    if (placeholders.length > 0) await storePlaceholders(store, chatId, placeholders);
    if (others.length > 0) await store.put(chatId, others);
    return rows;
  });
}
