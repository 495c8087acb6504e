/** The card of each kind of message. A text message has none. */

import { pollCard } from '#/chat/polls/PollCard';
import { stickerCard } from '#/chat/stickers/StickerTile';
import type { MessageRow } from '#/model/records';
import { contactCard } from './ContactCard';
import { locationCard } from './LocationCard';
import type { MessageCard } from './messageCard';

const CARDS: Partial<Record<MessageRow['kind'], MessageCard>> = {
  location: locationCard,
  contact: contactCard,
  poll: pollCard,
  sticker: stickerCard,
};

export const cardOf = (m: MessageRow): MessageCard | undefined =>
  m.deleted ? undefined : CARDS[m.kind];
