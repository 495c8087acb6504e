/** What may be done with a chat and its messages, and where the chat shows. */
import type { ChatRow, MessageRow } from '#/model/records';

/** Accepted by the server and not deleted. */
export const isDelivered = ({ seq, status, deleted }: MessageRow) =>
  Boolean(seq) && !deleted && status !== 'sending' && status !== 'failed';

export const canDeleteForEveryone = (chat: ChatRow, message: MessageRow) =>
  Boolean(chat.live && !chat.removed) &&
  message.from === 'me' &&
  message.kind !== 'system' &&
  isDelivered(message);

/** Somebody keeps this chat's messages on devices only, where no server can delete them. */
export const deletesOnDevice = (chat: ChatRow) => Boolean(chat.deviceOnly || chat.othersOnDevice);

/** A direct chat that nobody has written in yet stays off the list. */
export const isOffList = (chat: ChatRow) =>
  Boolean(chat.hidden || (chat.live && chat.type === 'private' && chat.empty && !chat.pinned));

/** The chat has messages, but they are stored on another device. */
export const historyElsewhere = (chat: ChatRow) =>
  Boolean(chat.live && chat.deviceOnly && !chat.empty && chat.loadedSeq) &&
  chat.messages.length === 0;

/** The row has all unread messages before its history is loaded, as when only one has come. */
export const showsUnread = ({ messages, readSeq = 0 }: ChatRow, unread: number) =>
  messages.filter(({ seq = 0, from, kind }) => seq > readSeq && from !== 'me' && kind !== 'system')
    .length >= unread;
