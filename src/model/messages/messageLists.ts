/** The days and the links of a conversation's loaded messages. */

import type { MessageId } from '#/base/ids';
import type { MessageRow } from '#/model/records';
import { type ParsedLink, splitLinks } from '#/model/text/links';

export interface DayMark {
  day: string;
  /** The first loaded message of that day. */
  id: MessageId;
}

export interface LinkListItem extends ParsedLink {
  /** As written in the message. */
  text: string;
  messageId: MessageId;
  day: string;
  time: string;
}

/** Newest day first. */
export function daysOf(messages: readonly MessageRow[]): DayMark[] {
  const days: DayMark[] = [];
  for (const { op, day, id } of messages) {
    if (!op && days.at(-1)?.day !== day) days.push({ day, id });
  }
  return days.reverse();
}

/** Newest first. A link that was shared several times is listed with its newest message. */
export function linksOf(messages: readonly MessageRow[]): LinkListItem[] {
  const found = new Map<string, LinkListItem>();
  for (let index = messages.length - 1; index >= 0; index--) {
    const { deleted, text: body, id: messageId, day, time } = messages[index]!;
    if (deleted || !body) continue;
    for (const { text, link } of splitLinks(body)) {
      if (link && !found.has(link.href)) {
        found.set(link.href, { ...link, text, messageId, day, time });
      }
    }
  }
  return [...found.values()];
}
