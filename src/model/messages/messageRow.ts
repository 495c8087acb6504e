/**
 * Converts a server message to the row that screens use. It never throws: unusable content is
 * replaced by a placeholder text.
 */
import type { UserId } from '#/base/ids';
import { rememberFileKey } from '#/crypto/fileKeys';
import { decodeFilePayload, FILE_MARKER } from '#/crypto/filePayload';
import type { FilePayload } from '#/crypto/types';
import { formatBytes, formatClock } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { splitPreview } from '#/model/bodies/linkPreview';
import { invalidShareText, shareOf } from '#/model/bodies/shareBody';
import { clock, parseVoiceName } from '#/model/bodies/voiceName';
import { IMAGE_TYPES, shownStart } from '#/model/chats/limits';
import type {
  Conversation,
  KeptMessage,
  MessageKind,
  MessageRow,
  Reactions,
  ServerMessage,
} from '#/model/records';
import { cleanFileName } from '#/model/text/cleanText';
import { dayLabel } from './dayLabels';
import { seenByAll } from './readStatus';
import { systemNotice } from './systemNotice';

type Content = Pick<
  MessageRow,
  'kind' | 'text' | 'location' | 'contact' | 'poll' | 'sticker' | 'linkPreview'
>;

/** Row flags are true or absent, never false. */
export const flag = (value: unknown): true | undefined => (value ? true : undefined);

/**
 * Whether the signed-in user sent this message. A post in a channel's name counts as sent by
 * everyone who may post there. Use this to decide whether a message is incoming.
 */
export function isOwnMessage(message: ServerMessage, meId: UserId, chat?: Conversation): boolean {
  if (message.senderId === meId) return true;
  if (chat?.kind !== 'channel' || message.senderId !== chat.id || message.kind === 'system') {
    return false;
  }
  const me = chat.members.find((member) => member.userId === meId);
  return me !== undefined && me.role !== 'member';
}

export function toMessage(message: KeptMessage, meId: UserId, chat?: Conversation): MessageRow {
  const { id, media, seq } = message;
  const created = new Date(message.createdAt);
  const isOwn = isOwnMessage(message, meId, chat);
  const from = isOwn ? 'me' : message.senderId;
  const day = dayLabel(created);
  const time = formatClock(created);
  if (message.kind === 'op') return { id, from, kind: 'text', text: '', op: true, day, time, seq };

  const isLocked = message.kind !== 'system' && message.enc && !message.secure;
  const file = openedFile(message);
  const shown = shownFile(message, file);
  const voiceSeconds = parseVoiceName(shown?.name);
  const isUnopened = isOwn && Boolean(message.unopened?.length);
  return {
    id,
    from,
    ...contentOf(message, file, meId, chat),
    locked: flag(isLocked),
    duration: voiceSeconds === undefined ? undefined : clock(voiceSeconds),
    at: created.getTime(),
    secure: flag(message.secure),
    mediaId: shown && media?.id,
    fileName: shown && cleanFileName(shown.name),
    fileSize: shown && formatBytes(shown.size),
    day,
    time,
    status: isOwn ? (!isUnopened && isReadBy(chat, meId, seq) ? 'read' : 'sent') : undefined,
    unopened: flag(isUnopened),
    onlyHere: flag(message.onlyHere),
    replyTo: message.replyTo || undefined,
    forwarded: flag(message.forwarded && !message.deleted),
    seq,
    edited: flag(message.edited),
    deleted: flag(message.deleted),
    reactions: reactionsShown(message, meId),
  };
}

const isReadBy = (chat: Conversation | undefined, meId: UserId, seq: number) =>
  chat !== undefined && seenByAll(chat.members.filter((m) => m.userId !== meId))(seq);

/** The payload of an encrypted file, when it belongs to the file that came with the message. */
function openedFile({ secure, media, body }: KeptMessage): FilePayload | undefined {
  const file = secure && media ? decodeFilePayload(body) : null;
  if (!file || file.id !== media?.id) return undefined;
  rememberFileKey(file.id, file.key, file.mime);
  return file;
}

/**
 * An encrypted message names its file in the sealed text. The server could attach any other, which
 * would then show as the sender's.
 */
const shownFile = ({ enc, secure, media }: KeptMessage, file: FilePayload | undefined) =>
  enc || secure ? file : media;

function contentOf(
  message: KeptMessage,
  file: FilePayload | undefined,
  meId: UserId,
  chat?: Conversation,
): Content {
  const { body } = message;
  if (message.kind === 'system') {
    return { kind: 'system', text: shownStart(systemNotice(message, meId, chat)) };
  }
  const kind = mediaKind(message, file);
  if (message.enc && !message.secure) {
    const isPlain = message.sealedErr === 'unsealed';
    return { kind, text: t(isPlain ? 'shared.e2ee.unsealed' : 'shared.locked') };
  }
  if (file) return { kind, text: shownStart(file.caption) };
  if (message.secure && body.startsWith(FILE_MARKER)) {
    return { kind, text: t('shared.fileUnreadable') };
  }
  return message.kind === 'text' && !message.media
    ? textContent(body)
    : { kind, text: shownStart(body) };
}

function mediaKind(message: KeptMessage, file: FilePayload | undefined): MessageKind {
  const { kind } = message;
  const shown = shownFile(message, file);
  if (!shown) return 'text';
  if (parseVoiceName(shown.name) !== undefined) return 'audio';
  if (!file && kind !== 'image' && kind !== 'file') return 'text';
  if (IMAGE_TYPES.includes(shown.mime)) return 'image';
  return shown.mime.startsWith('video/') ? 'video' : 'file';
}

/** A share keeps its whole body as text: forwarding, copying and reports read it from there. */
function textContent(body: string): Content {
  const share = shareOf(body);
  if (share?.kind === 'invalid') return { kind: 'text', text: invalidShareText() };
  if (share) return { ...share, text: body };
  const { text, preview } = splitPreview(body);
  return { kind: 'text', text: shownStart(text), linkPreview: preview };
}

/** Rows call the signed-in user "me". */
export const reactionsShown = ({ reactions }: KeptMessage, meId?: UserId): Reactions | undefined =>
  reactions &&
  Object.fromEntries(
    Object.entries(reactions).map(([emoji, users]) => [
      emoji,
      users.map((user) => (user === meId ? 'me' : user)),
    ]),
  );
