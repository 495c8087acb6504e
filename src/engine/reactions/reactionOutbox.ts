/**
 * Undelivered reactions of device-kept chats. There is one entry for each message and emoji, so a
 * newer tap replaces an older one.
 */
import { isFinalRefusal } from '#/base/errors';
import { newMessageId } from '#/base/ids';
import { E2EEError } from '#/crypto/E2EEError';
import { createStoredList, isStoredEntry, type Meta } from '#/engine/device/storedList';
import type { ReactionOutbox, ReactionOutboxEntry, ReactionRequest } from '#/engine/queues.types';

const MAX_ENTRIES = 200;

function isEntry(value: unknown): value is ReactionOutboxEntry {
  if (!isStoredEntry<Record<keyof ReactionOutboxEntry, unknown>>(value)) return false;
  const { chatId, msgId, emoji, id, seq, on, was } = value;
  return (
    [chatId, msgId, emoji, id].every((text) => typeof text === 'string') &&
    typeof seq === 'number' &&
    typeof on === 'boolean' &&
    typeof was === 'boolean'
  );
}

const isSameReaction = (a: ReactionRequest, b: ReactionRequest) =>
  a.chatId === b.chatId && a.msgId === b.msgId && a.emoji === b.emoji;

export function createReactionOutbox(store: Meta): ReactionOutbox {
  const { list, change } = createStoredList<ReactionOutboxEntry>(
    store,
    'reaction-outbox',
    isEntry,
    'invalid reaction outbox',
  );
  return {
    list,
    async set(request) {
      const id = newMessageId();
      let entry: ReactionOutboxEntry = { ...request, id, was: !request.on };
      await change((entries) => {
        const replaced = entries.find((other) => isSameReaction(other, request));
        if (replaced) entry = { ...entry, was: replaced.was };
        return [...entries.filter((other) => other !== replaced), entry].slice(-MAX_ENTRIES);
      });
      return entry;
    },
    done: (delivered) =>
      change((entries) =>
        entries.flatMap((entry) => {
          if (entry.id === delivered.id) return [];
          // A newer tap replaced the entry. The others now have the state that was just delivered.
          return isSameReaction(entry, delivered) ? [{ ...entry, was: delivered.on }] : [entry];
        }),
      ),
    async drop({ id }) {
      let isDropped = false;
      await change((entries) => {
        const left = entries.filter((entry) => entry.id !== id);
        isDropped = left.length < entries.length;
        return left;
      });
      return isDropped;
    },
    dropChat: (chatId) => change((entries) => entries.filter((entry) => entry.chatId !== chatId)),
  };
}

/**
 * "devices_changed" is temporary: the chat's devices changed while the reaction was being sealed.
 */
export const refusedForGood = (error: unknown): boolean =>
  error instanceof E2EEError || (isFinalRefusal(error) && error.code !== 'devices_changed');
