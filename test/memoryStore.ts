/** A store's messages, attachments and metadata in memory, for tests that run on fake timers. */
import type { KeptMessage } from '#/model/records';
import type { KeptMedia, PutWith } from '#/store/types';
import { memoryMeta } from './memoryMeta';

export function memoryStore(initial: KeptMessage[] = []) {
  const rows = new Map(initial.map((row) => [`${row.conversationId}:${row.seq}`, row]));
  const media = new Map<string, KeptMedia>();
  const rowsOf = (chatId: string) =>
    [...rows.values()].filter((row) => row.conversationId === chatId).sort((a, b) => a.seq - b.seq);
  const meta = memoryMeta();
  return Object.assign(meta, {
    rowsOf,
    maxSeq: async (chatId: string) => rowsOf(chatId).at(-1)?.seq ?? 0,
    list: async (chatId: string, limit = 50, below = Infinity) =>
      rowsOf(chatId)
        .filter(({ seq }) => seq < below)
        .slice(-limit),
    async put(chatId: string, added: readonly KeptMessage[], others: PutWith = {}) {
      for (const row of added) rows.set(`${chatId}:${row.seq}`, row);
      for (const [key, value] of Object.entries(others.meta ?? {})) await meta.setMeta(key, value);
    },
    async removeById(chatId: string, id: string) {
      for (const row of rowsOf(chatId)) if (row.id === id) rows.delete(`${chatId}:${row.seq}`);
    },
    putMedia: async (_chatId: string, kept: KeptMedia) => void media.set(kept.mediaId, kept),
    getMedia: async (mediaId: string) => media.get(mediaId) ?? null,
    hasMedia: async (mediaId: string) => media.has(mediaId),
  });
}
