/** The messages that a search has found, listed below the chats. */
import { View } from 'react-native';
import type { ChatId, MessageId } from '#/base/ids';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { dayLabel, hhmm } from '#/model/messages/dayLabels';
import type { SearchHit } from '#/model/messages/findMessages';
import type { ChatRow } from '#/model/records';
import { ListHeading } from '#/ui/layout/ListHeading';
import { PersonRow } from '#/ui/layout/PersonRow';
import { oneLine } from './rowLine';

export interface FoundMessage {
  hit: SearchHit;
  chat: ChatRow;
}

/** False as soon as the message is cleared or deleted for everyone, without a new search. */
const exists = ({ id, seq }: SearchHit, { clearedSeq = 0, messages }: ChatRow) =>
  seq > clearedSeq && !messages.some((message) => message.id === id && message.deleted);

/** Leaves out the hits of chats that the list doesn't show, such as hidden ones. */
export function hitsIn(chats: readonly ChatRow[], hits: readonly SearchHit[]): FoundMessage[] {
  if (hits.length === 0) return [];
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  return hits.flatMap((hit) => {
    const chat = byId.get(hit.chatId);
    return chat && exists(hit, chat) ? { hit, chat } : [];
  });
}

export interface MessageHitsProps {
  found: readonly FoundMessage[];
  onOpen(chatId: ChatId, messageId: MessageId): void;
}

export function MessageHits({ found, onOpen }: MessageHitsProps) {
  const t = useT();
  return (
    <View>
      <ListHeading upperCase>{t('mob.inbox.messages')}</ListHeading>
      {found.map(({ hit, chat }) => {
        const date = new Date(hit.createdAt);
        return (
          <PersonRow
            key={hit.id}
            person={{ name: chat.name, hue: chat.hue, photo: chat.photo }}
            title={oneLine(hit.text)}
            numberOfLines={2}
            subtitle={`${isolate(chat.name)} · ${dayLabel(date)}, ${hhmm(date)}`}
            onPress={() => onOpen(hit.chatId, hit.id)}
          />
        );
      })}
    </View>
  );
}
