/**
 * Earlier messages of a group that other members shared with this device when the user joined. They
 * are stored apart from the chat's own history, in one block for each sharing member.
 */
import { createSerial } from '#/base/serial';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';

type Meta = Pick<LocalStore, 'getMeta' | 'setMeta'>;

export interface SharedLine {
  seq: number;
  senderId: string;
  name: string;
  /** ISO 8601. */
  createdAt: string;
}

export interface SharedHistoryBlock<Line extends SharedLine = SharedLine> {
  /** The id of the member who shared it. */
  from: string;
  at: string;
  msgs: Line[];
}

export const sharedHistoryMeta = (chatId: string) => `shared:${chatId}`;

/** Every change to the blocks of any chat must run through this queue. */
export const inSharedHistory = createSerial();

const isBlock = (value: unknown): value is SharedHistoryBlock => {
  const block = value as Partial<SharedHistoryBlock> | null;
  return typeof block?.from === 'string' && Array.isArray(block.msgs);
};

export async function readSharedBlocks(store: Meta, chatId: string): Promise<SharedHistoryBlock[]> {
  const text = await store.getMeta(sharedHistoryMeta(chatId));
  try {
    const blocks: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(blocks) ? blocks.filter(isBlock) : [];
  } catch {
    // A damaged entry counts as empty.
    return [];
  }
}

export const writeSharedBlocks = (store: Meta, chatId: string, blocks: SharedHistoryBlock[]) =>
  store.setMeta(sharedHistoryMeta(chatId), blocks.length > 0 ? JSON.stringify(blocks) : null);

/** Returns the blocks, after deleting lines that were cleared or exceed the retention time. */
export const readGroupHistory = (store: Meta, chat: Conversation, now: number) =>
  inSharedHistory(async () => {
    const blocks = await readSharedBlocks(store, chat.id);
    const keptMs = (chat.settings?.effective.retention ?? 0) * 1000;
    const isKept = ({ seq, createdAt }: SharedLine) =>
      seq > (chat.clearedSeq ?? 0) && (keptMs <= 0 || Date.parse(createdAt) >= now - keptMs);
    const left = blocks
      .map((block) => ({ ...block, msgs: block.msgs.filter(isKept) }))
      .filter(({ msgs }) => msgs.length > 0);
    const count = (list: SharedHistoryBlock[]) => list.reduce((n, { msgs }) => n + msgs.length, 0);
    if (count(left) !== count(blocks)) await writeSharedBlocks(store, chat.id, left);
    return left;
  });
