/**
 * Applies deletions, reactions and edits to stored messages. The server delivers them as a list,
 * which may only be acknowledged after they have been stored.
 */

import type { ChatId, UserId } from '#/base/ids';
import { storedAt, withReaction } from '#/engine/reactions/storedReactions';
import type { Conversation, KeptMessage } from '#/model/records';
import type { MessageChange } from '#/net/types';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { withDeletedForAll } from './goneHere';

/** The placeholder for a deleted message. */
export function deletedCopy(message: KeptMessage): KeptMessage {
  const { id, conversationId, seq, senderId, createdAt } = message;
  const kept: KeptMessage = {
    id,
    conversationId,
    seq,
    senderId,
    createdAt,
    kind: 'text',
    body: '',
    deleted: true,
  };
  return message.enc ? { ...kept, enc: true, secure: true } : kept;
}

type MayDelete = (userId: UserId, message: KeptMessage) => boolean;

/** A message may be deleted by its sender and, except in direct chats, by the owner and admins. */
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
  // The list may still hold earlier changes of a message that was already deleted when pulled.
  if (message.deleted) return message;
  // Members change sealed messages with sealed control messages, so a plain change can't be
  // trusted.
  if (message.enc) return message;
  if (change.kind === 'react' && change.emoji) {
    return withReaction(message, change.userId, change.emoji, change.on === true);
  }
  return change.kind === 'edit' ? { ...message, body: change.body ?? '', edited: true } : message;
}

/** Returns the stored messages that the changes refer to, in their new state. */
export function applyChanges(
  store: LocalStore,
  chatId: ChatId,
  changes: readonly MessageChange[],
  mayDelete: MayDelete,
): Promise<KeptMessage[]> {
  return withRows(chatId, async () => {
    const messages = new Map<number, KeptMessage>();
    for (const change of changes.toSorted((a, b) => a.seq - b.seq)) {
      const target =
        messages.get(change.messageSeq) ??
        (await storedAt(store, chatId, change.messageId, change.messageSeq));
      if (!target) continue;
      messages.set(change.messageSeq, changed(target, change, mayDelete));
    }
    const rows = [...messages.values()];
    // A deletion that isn't allowed leaves the stored message as it was.
    const isDeleted = ({ kind, messageSeq }: MessageChange) =>
      kind === 'delete' && (messages.get(messageSeq)?.deleted ?? !messages.has(messageSeq));
    const deleted = changes.filter(isDeleted).map(({ messageId }) => messageId);
    await store.put(chatId, rows, { meta: await withDeletedForAll(store, chatId, deleted) });
    return rows;
  });
}
