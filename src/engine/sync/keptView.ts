/**
 * Previews from the store: if the server has no last message for a chat, or only a sealed one, the
 * newest stored message is shown instead. Results are cached, so that an unchanged chat stays the
 * same object and its row is not rendered again.
 */

import type { ChatId } from '#/base/ids';
import { newestStored } from '#/engine/device/goneHere';
import type { ChatHistory } from '#/engine/queues.types';
import type { Conversation, KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';

const shownWith = new WeakMap<Conversation, Conversation>();
const onlyHere = new WeakMap<KeptMessage, KeptMessage>();

export const isDeviceKept = (chat: Conversation | undefined) =>
  chat?.settings?.effective.storage === 'device';

/**
 * Whether only the store may have the chat's newest message: in a chat that is kept on the device, or
 * that has moved from there to the server. An empty chat needs no read, and there can be hundreds.
 */
export const isPreviewStored = (chat: Conversation) =>
  isDeviceKept(chat) || (!chat.last && chat.lastSeq > (chat.clearedSeq ?? 0));

/** Whether the message is a hidden control message, which must not be shown as a preview. */
export const isHiddenControl = (message: KeptMessage | undefined) =>
  message?.silent === true && message.enc === true;

export function withLastShown(chat: Conversation, last: KeptMessage | undefined): Conversation {
  if (chat.last === last) return chat;
  const before = shownWith.get(chat);
  if (before && before.last === last) return before;
  const { last: _, ...rest } = chat;
  const shown = last ? { ...rest, last } : rest;
  shownWith.set(chat, shown);
  return shown;
}

export function markedOnlyHere(message: KeptMessage): KeptMessage {
  const known = onlyHere.get(message);
  if (known) return known;
  const marked = { ...message, onlyHere: true };
  onlyHere.set(message, marked);
  return marked;
}

export function devicePreview(chat: Conversation, stored: KeptMessage | undefined): Conversation {
  if (!stored) return chat;
  const last = chat.last;
  if (last) {
    const isNewerNotice = last.kind === 'system' && last.seq > stored.seq;
    return chat.e2ee && !isNewerNotice ? withLastShown(chat, stored) : chat;
  }
  const isLeftOver = !chat.e2ee && !isDeviceKept(chat);
  return withLastShown(chat, isLeftOver ? markedOnlyHere(stored) : stored);
}

/** A last message that is still sealed sets the chat's position in the list, but shows no text. */
export function withoutSealed(chat: Conversation): Conversation {
  const last = chat.last;
  const isSealed = last?.enc && !last.secure && !last.goneHere;
  return isSealed ? { ...chat, last: { ...last, awaitsOpening: true } } : chat;
}

async function keptChat(store: LocalStore, chat: Conversation): Promise<Conversation> {
  const last = chat.last;
  if (!isPreviewStored(chat) || (last && !chat.e2ee && !last.goneHere)) return chat;
  // Its row shows the stored messages already, and keeps the place that the sealed one gave it.
  if (last?.awaitsOpening) return chat;
  // If the store fails, the chat is listed without a preview until the first pass.
  const stored = await newestStored(store, chat.id).catch(() => undefined);
  if (isHiddenControl(last)) return withLastShown(chat, stored);
  if (last?.goneHere) return stored ? withLastShown(chat, stored) : chat;
  return devicePreview(chat, stored);
}

export interface KeptView {
  list: Conversation[];
  history?: ChatHistory;
}

export async function keptView(
  store: LocalStore,
  chats: readonly Conversation[],
  openId: ChatId | undefined,
  limit: number,
): Promise<KeptView> {
  const open = chats.find(({ id }) => id === openId);
  const [list, messages] = await Promise.all([
    Promise.all(chats.map((chat) => keptChat(store, chat))),
    // The first pass reads the open chat again, and handles a store that fails.
    open && isDeviceKept(open) ? store.list(open.id, limit).catch(() => []) : undefined,
  ]);
  return open && messages ? { list, history: { id: open.id, messages } } : { list };
}
