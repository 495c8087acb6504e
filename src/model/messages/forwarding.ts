/** What a message forwards as, and who may receive it. */
import { withPreview } from '#/model/bodies/linkPreview';
import type { ChatRow, MessageRow } from '#/model/records';

export type ForwardPlan =
  /** Name and caption may be empty. */
  | { kind: 'media'; mediaId: string; name: string; caption: string }
  /** A shared place, contact or sticker keeps its whole body, so the receiver gets the same. */
  | { kind: 'text'; text: string };

const TYPES = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['m4a', 'audio/mp4'],
  ['mp3', 'audio/mpeg'],
  ['ogg', 'audio/ogg'],
  ['oga', 'audio/ogg'],
  ['wav', 'audio/wav'],
  ['aac', 'audio/aac'],
  ['mp4', 'video/mp4'],
  ['webm', 'video/webm'],
  ['mov', 'video/quicktime'],
  ['pdf', 'application/pdf'],
]);

/** Returns no plan for a message that can't be forwarded. */
export function forwardPlan(message: MessageRow): ForwardPlan | undefined {
  const { kind, mediaId, fileName: name = '' } = message;
  if (message.deleted || message.locked || message.op) return undefined;
  const text = message.text.trim() ? message.text : '';
  switch (kind) {
    case 'system':
    case 'poll':
      return undefined;
    case 'image':
    case 'video':
    case 'file':
    case 'audio':
      return mediaId ? { kind: 'media', mediaId, name, caption: text } : undefined;
    default:
      return text ? { kind: 'text', text: withPreview(text, message.linkPreview) } : undefined;
  }
}

export const forwardTargets = (chats: readonly ChatRow[]) =>
  chats.filter(
    (chat) =>
      chat.type !== 'space' &&
      !chat.blocked &&
      !chat.removed &&
      (chat.type !== 'channel' || chat.admins?.includes('me')),
  );

export function forwardType(fileName: string, fallback = ''): string {
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  return TYPES.get(extension) ?? (fallback || 'application/octet-stream');
}
