/** The card of each kind of message. A text message has none. */

import { fileCard } from '#/chat/attachments/fileCard';
import { pictureCard, sceneCard } from '#/chat/attachments/pictureCards';
import { pollCard } from '#/chat/polls/PollCard';
import { stickerCard } from '#/chat/stickers/StickerTile';
import { audioCard } from '#/chat/voice/audioCard';
import type { MessageKind, MessageRow } from '#/model/records';
import { contactCard } from './ContactCard';
import { locationCard } from './LocationCard';
import type { MessageCard } from './messageCard';

const CARDS: Record<Exclude<MessageKind, 'image' | 'video'>, MessageCard | undefined> = {
  text: undefined,
  system: undefined,
  audio: audioCard,
  file: fileCard,
  location: locationCard,
  contact: contactCard,
  poll: pollCard,
  sticker: stickerCard,
};

/** `isBroken`: the message's picture exists but can't be rendered. */
export function cardOf(m: MessageRow, isBroken = false): MessageCard | undefined {
  if (m.deleted) return undefined;
  if (m.kind === 'video') return m.mediaId || m.fileName ? fileCard : sceneCard;
  if (m.kind !== 'image') return CARDS[m.kind];
  if (m.mediaId || m.preview) return isBroken ? fileCard : pictureCard;
  // Only the demo's pictures have no file.
  return m.fileName ? fileCard : sceneCard;
}
