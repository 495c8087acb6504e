/**
 * Earlier messages of a group that other members shared with this device when the user joined. They
 * are stored apart from the chat's own history, in one block for each sharing member.
 */

import type { ChatId, UserId } from '#/base/ids';
import { parseList } from '#/base/json';
import { createSerial } from '#/base/serial';
import { retentionMs } from '#/model/chats/retention';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';

type Meta = Pick<LocalStore, 'getMeta' | 'setMeta'>;

export interface HistoryLine {
  seq: number;
  senderId: UserId;
  name: string;
  /** ISO 8601. */
  createdAt: string;
  text: string;
  /** The name of the attached file, which is itself never shared. */
  file?: string;
}

export interface SharedHistoryBlock {
  /** The id of the member who shared it. */
  from: UserId;
  at: string;
  msgs: HistoryLine[];
}

export const sharedHistoryMeta = (chatId: ChatId) => `shared:${chatId}`;

/** Every change to the blocks of any chat must run through this queue. */
const inSharedHistory = createSerial();

const isBlock = (value: unknown): value is SharedHistoryBlock => {
  const block = value as Partial<SharedHistoryBlock> | null;
  return typeof block?.from === 'string' && Array.isArray(block.msgs);
};

async function readSharedBlocks(store: Meta, chatId: ChatId): Promise<SharedHistoryBlock[]> {
  return parseList(await store.getMeta(sharedHistoryMeta(chatId))).filter(isBlock);
}

const writeSharedBlocks = (store: Meta, chatId: ChatId, blocks: SharedHistoryBlock[]) =>
  store.setMeta(sharedHistoryMeta(chatId), blocks.length > 0 ? JSON.stringify(blocks) : null);

/** Neither cleared nor past the retention time. When `now` is 0, only the clear point applies. */
export function stillAllowed(
  { seq, createdAt }: Pick<HistoryLine, 'seq' | 'createdAt'>,
  chat: Conversation,
  now: number,
): boolean {
  const keptMs = retentionMs(chat);
  return seq > (chat.clearedSeq ?? 0) && (keptMs <= 0 || Date.parse(createdAt) >= now - keptMs);
}

/** Returns the blocks, after deleting lines that were cleared or exceed the retention time. */
export const readGroupHistory = (store: Meta, chat: Conversation, now: number) =>
  inSharedHistory(async () => {
    const blocks = await readSharedBlocks(store, chat.id);
    const isKept = (line: HistoryLine) => stillAllowed(line, chat, now);
    const left = blocks
      .map((block) => ({ ...block, msgs: block.msgs.filter(isKept) }))
      .filter(({ msgs }) => msgs.length > 0);
    const count = (list: SharedHistoryBlock[]) => list.reduce((n, { msgs }) => n + msgs.length, 0);
    if (count(left) !== count(blocks)) await writeSharedBlocks(store, chat.id, left);
    return left;
  });

const replaceBlock = (store: Meta, chatId: ChatId, from: UserId, added: SharedHistoryBlock[]) =>
  inSharedHistory(async () => {
    const others = (await readSharedBlocks(store, chatId)).filter((block) => block.from !== from);
    await writeSharedBlocks(store, chatId, [...others, ...added]);
  });

/** Replaces an earlier block of the same member. */
export const keepGroupHistory = (store: Meta, chatId: ChatId, block: SharedHistoryBlock) =>
  replaceBlock(store, chatId, block.from, [block]);

export const removeGroupHistory = (store: Meta, chatId: ChatId, from: UserId) =>
  replaceBlock(store, chatId, from, []);

/** Deletes all blocks of a chat. Outside the queue, a prune under way would write them back. */
export const dropSharedHistory = (store: Meta, chatId: ChatId) =>
  inSharedHistory(() => writeSharedBlocks(store, chatId, []));
