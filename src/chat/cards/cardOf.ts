/** The card of each kind of message. A text message has none. */
import type { MessageRow } from '#/model/records';
import type { MessageCard } from './messageCard';

const CARDS: Partial<Record<MessageRow['kind'], MessageCard>> = {};

export const cardOf = (m: MessageRow): MessageCard | undefined =>
  m.deleted ? undefined : CARDS[m.kind];
