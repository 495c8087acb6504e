/** The messages that the user starred on this device. Stars of deleted messages are removed. */
import { useEffect, useState } from 'react';
import { FlatList } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { resolveStars, type StarredItem } from '#/model/marks/resolveStars';
import { starKey } from '#/model/marks/stars';
import { authorOf, previewOf } from '#/model/messages/previewOf';
import type { ChatRow, MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Muted } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { PersonRow } from '#/ui/layout/PersonRow';
import { toast } from '#/ui/overlays/toast';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { oneLine } from './rowLine';
import type { StarredListProps } from './types';

/**
 * Undefined items mean that nothing has been resolved yet, and an empty array that there are no
 * stars to show. Mixing them up would flash the empty hint while loading.
 */
export function StarredList(props: StarredListProps) {
  const t = useT();
  const items = useStarredItems(props);
  if (!items) return <Loading />;
  if (items.length === 0) return <EmptyState icon="star" hint={t('shared.star.empty')} />;
  return (
    <FlatList
      data={items}
      keyExtractor={({ star }) => starKey(star.chatId, star.id)}
      renderItem={({ item }) => <Entry {...item} onOpen={props.onOpen} onRemove={props.onRemove} />}
      ListFooterComponent={<Muted style={NOTE}>{t('shared.star.note')}</Muted>}
      windowSize={7}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
    />
  );
}

/** Undefined until the first result. Later ones replace it without a spinner in between. */
function useStarredItems({ stars, chats, local, meId, onRemove }: StarredListProps) {
  const [items, setItems] = useState<StarredItem[]>();
  // Runs again when any of the five inputs changes identity, so the caller must keep them stable
  // between real changes. Stars whose messages are gone are handed to onRemove, but not an empty
  // list, which would report a change where there is none.
  useEffect(() => {
    // Belongs to this run alone. Resolving may finish out of order, and without the flag a slow
    // older run could overwrite newer items or remove stars on outdated grounds.
    let isCurrent = true;
    void resolveStars(stars, chats, local, meId).then(({ items: resolved, gone }) => {
      if (!isCurrent) return;
      setItems(resolved);
      if (gone.length > 0) onRemove(gone);
    });
    return () => {
      isCurrent = false;
    };
  }, [stars, chats, local, meId, onRemove]);
  return items;
}

type EntryProps = StarredItem & Pick<StarredListProps, 'onOpen' | 'onRemove'>;

/**
 * A star may come without its message. The row then shows a note in its place, but can still be
 * opened or removed, since both need just the star.
 */
function Entry({ star, chat, msg, onOpen, onRemove }: EntryProps) {
  const t = useT();
  const { c } = useTheme();
  // Doesn't touch the items itself: the row goes once the stars prop has changed and been resolved
  // again. The toast marks a removal by hand; the cleanup in useStarredItems is silent.
  function remove() {
    onRemove([star]);
    toast(t('shared.star.removed'));
  }
  return (
    <PersonRow
      person={{ name: chat.name, hue: chat.hue, photo: chat.photo }}
      subtitle={
        msg ? (
          <Message msg={msg} chat={chat} />
        ) : (
          <Muted style={NOT_LOADED}>{t('shared.star.closed')}</Muted>
        )
      }
      onPress={() => onOpen(star.chatId, star.id)}
      actions={
        <IconButton
          icon="starFilled"
          color={c.accent}
          label={t('shared.star.remove')}
          onPress={remove}
        />
      }
    />
  );
}

/**
 * The author is put before the text except in private chats, where the row's name suffices: a
 * group shows "Budi: see you", a private chat "see you".
 */
function Message({ msg, chat }: { msg: MessageRow; chat: ChatRow }) {
  const t = useT();
  const author = msg.from === 'me' ? t('mob.bubble.you') : isolate(authorOf(msg, chat));
  return (
    <>
      <AppText tone="fg-2" numberOfLines={2}>
        {chat.type !== 'private' && `${author}: `}
        {oneLine(previewOf(msg))}
      </AppText>
      <AppText size="meta" tone="fg-3" cap="chrome">
        {`${msg.day} · ${msg.time}`}
      </AppText>
    </>
  );
}

/**
 * Kept outside the components so that the style objects stay the same between renders.
 */
const NOTE = { textAlign: 'center', padding: space.lg } as const;
const NOT_LOADED = { fontStyle: 'italic' } as const;
