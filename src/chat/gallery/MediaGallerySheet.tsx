/** The photos and videos, files and links among a chat's loaded messages, newest first. */
import { type ReactNode, useMemo, useState } from 'react';
import { FlatList, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import { linksOf } from '#/model/messages/messageLists';
import type { ChatRow, MessageRow } from '#/model/records';
import { joinFacts } from '#/model/text/joinFacts';
import { Segmented } from '#/ui/choices/Segmented';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { ListRow } from '#/ui/layout/ListRow';
import { openLink } from '#/ui/links/links';
import { Sheet } from '#/ui/overlays/Sheet';
import { MediaGrid } from './MediaGrid';

/**
 * A share of the window's height: in a window 800 high, the lists get 440.
 */
const LIST_SHARE_OF_WINDOW = 0.55;

/**
 * Both handlers get the whole message, so the owner of the sheet decides how it is opened.
 */
export interface MediaGallerySheetProps {
  chat: ChatRow;
  /** Shown in place of the lists while the chat's messages can't be loaded. */
  failure?: ReactNode;
  onClose(): void;
  onImage(message: MessageRow): void;
  /** A video or a file. */
  onFile(message: MessageRow): void;
}

/**
 * Mounts only the list of the chosen tab. Switching tabs therefore drops the scroll position and
 * the memoized rows of the list left behind.
 */
export function MediaGallerySheet(props: MediaGallerySheetProps) {
  const { chat, failure, onClose, onImage, onFile } = props;
  const t = useT();
  const [tab, setTab] = useState<'media' | 'files' | 'links'>('media');
  // The same height for every tab keeps the sheet from changing size when a long list gives way to
  // a short or empty one. `flexShrink` still lets the area give way where the sheet has less room.
  const height = Math.round(useWindowDimensions().height * LIST_SHARE_OF_WINDOW);
  const { messages } = chat;
  // `as const` keeps the values as literal types, so that they match the three states of `tab`; as
  // plain strings they would not fit `setTab`.
  const tabs = [
    { value: 'media', label: t('web.chat.tab.media') },
    { value: 'files', label: t('web.chat.tab.files') },
    { value: 'links', label: t('web.chat.tab.links') },
  ] as const;
  // A `failure` takes the place of the lists but leaves the tabs usable. Videos go to `onFile`
  // just as files do; `onImage` gets pictures only.
  return (
    <Sheet
      list
      title={t('shared.gallery.title')}
      onClose={onClose}
      toolbar={<Segmented tabs options={tabs} value={tab} onChange={setTab} />}
    >
      <View style={{ height, flexShrink: 1 }}>
        {failure ?? (
          <>
            {tab === 'media' && (
              <MediaGrid messages={messages} onImage={onImage} onVideo={onFile} />
            )}
            {tab === 'files' && <Files messages={messages} onFile={onFile} />}
            {tab === 'links' && <Links messages={messages} />}
          </>
        )}
      </View>
    </Sheet>
  );
}

type ListProps = Pick<ChatRow, 'messages'>;

function Files({ messages, onFile }: ListProps & Pick<MediaGallerySheetProps, 'onFile'>) {
  const t = useT();
  // The chat holds its messages oldest first, hence the reversal. `filter` has already made a new
  // array, so `reverse` doesn't disturb the chat's own. A file without a `mediaId` is left out, as
  // is a deleted one.
  const files = useMemo(
    () => messages.filter((m) => m.kind === 'file' && m.mediaId && !m.deleted).reverse(),
    [messages],
  );
  // `||` rather than `??`, so that an empty file name gets the fallback title too.
  return (
    <FlatList
      data={files}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => (
        <ListRow
          icon="file"
          title={item.fileName || t('mob.chat.fileFallback')}
          subtitle={joinFacts(item.fileSize, item.time)}
          numberOfLines={1}
          chevron={false}
          onPress={() => onFile(item)}
        />
      )}
      ListEmptyComponent={<EmptyState icon="file" title={t('web.chat.noFiles')} />}
    />
  );
}

function Links({ messages }: ListProps) {
  const t = useT();
  // Worked out again only when `messages` is another array, so a change of tab size or theme costs
  // nothing here.
  const links = useMemo(() => linksOf(messages), [messages]);
  // The address is the key of a row, so `links` has to hold each address once: React can't tell
  // two rows with the same key apart.
  return (
    <FlatList
      data={links}
      keyExtractor={({ href }) => href}
      renderItem={({ item }) => (
        <ListRow
          icon="link"
          title={item.text}
          subtitle={joinFacts(item.day, item.time)}
          numberOfLines={1}
          chevron={false}
          onPress={() => void openLink(item)}
        />
      )}
      ListEmptyComponent={<EmptyState icon="link" title={t('web.chat.noLinks')} />}
    />
  );
}
