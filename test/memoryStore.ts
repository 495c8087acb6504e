/** A store's messages, attachments and metadata in memory, for tests that run on fake timers. */
import type { KeptMessage } from '#/model/records';
import type { KeptMedia } from '#/store/types';
import { memoryMeta } from './memoryMeta';

export function memoryStore(initial: KeptMessage[] = []) {
  const rows = new Map(initial.map((row) => [`${row.conversationId}:${row.seq}`, row]));
  const media = new Map<string, KeptMedia>();
  const rowsOf = (chatId: string) =>
    [...rows.values()].filter((row) => row.conversationId === chatId).sort((a, b) => a.seq - b.seq);
  return Object.assign(memoryMeta(), {
    rowsOf,
    maxSeq: async (chatId: string) => rowsOf(chatId).at(-1)?.seq ?? 0,
    list: async (chatId: string, limit = 50, below = Infinity) =>
      rowsOf(chatId)
        .filter(({ seq }) => seq < below)
        .slice(-limit),
    async put(chatId: string, added: readonly KeptMessage[]) {
      for (const row of added) rows.set(`${chatId}:${row.seq}`, row);
    },
    putMedia: async (_chatId: string, kept: KeptMedia) => void media.set(kept.mediaId, kept),
    getMedia: async (mediaId: string) => media.get(mediaId) ?? null,
    hasMedia: async (mediaId: string) => media.has(mediaId),
  });
}
