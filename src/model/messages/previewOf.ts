/** A message in one line, for chat lists, quotes and notifications; and who wrote it. */
import { t } from '#/i18n/t';
import { stickerText } from '#/model/bodies/stickers';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, MessageRow } from '#/model/records';
import { plainMarkdown } from '#/model/text/plainMarkdown';

/**
 * Deletion is tested before the kind, so no content of a deleted message reaches the preview. The
 * switch has no default: under strict null checks, a kind without a case fails to compile.
 */
export function previewOf(message: MessageRow | undefined): string {
  if (!message) return '';
  if (message.deleted) return t('shared.preview.deleted');
  const { text, duration } = message;
  switch (message.kind) {
    case 'image':
      return text
        ? t('shared.preview.photoCaption', { caption: plainMarkdown(text) })
        : t('shared.preview.photo');
    // Unlike a photo, a video shows its length if there is one, never its caption.
    case 'video':
      return duration ? t('shared.preview.videoLen', { duration }) : t('shared.preview.video');
    case 'audio':
      return t('shared.preview.voice', { duration: duration ?? '' });
    case 'file':
      // `||` also replaces an empty name.
      return message.fileName || t('shared.preview.file');
    case 'location':
      return t('shared.preview.location');
    case 'sticker':
      return message.sticker ? stickerText(message.sticker.id) : '';
    case 'contact':
      return t('shared.preview.contact', { name: message.contact?.name ?? '' });
    case 'poll':
      return t('shared.preview.poll', { question: message.poll?.question ?? '' });
    case 'system':
      return text;
    case 'text':
      return plainMarkdown(text);
  }
}

/**
 * A registered name comes first. Otherwise a private chat lends its own name, as with u9 in the
 * chat "Ann", and other chats use a general word.
 */
export function authorOf(message: MessageRow, chat: ChatRow): string {
  const known = PEOPLE.get(message.from)?.name;
  return known ?? (chat.type === 'private' ? chat.name : t('shared.who.peer'));
}
