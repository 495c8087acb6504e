/** A chat's photos and videos as square tiles, newest first. */
import { useMemo, useState } from 'react';
import { FlatList, StyleSheet, View, type ViewToken } from 'react-native';
import { LiveImage } from '#/chat/attachments/LiveImage';
import { VideoMarks } from '#/chat/attachments/VideoMarks';
import { useT } from '#/i18n/t';
import { loadFirst } from '#/media/usePicture';
import { viewerItems } from '#/media/viewer/viewerItems';
import type { MessageRow } from '#/model/records';
import { Tap } from '#/ui/controls/Tap';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';

const COLUMNS = 3;
/**
 * Stands between the columns and below each row. The tile size is worked out from it too, so the
 * row style and `size` must go on using the same value.
 */
const GAP = space.xs;

/**
 * Passes the messages now on screen to `loadFirst`. It lives outside the component because
 * FlatList doesn't support a new `onViewableItemsChanged` while it is mounted, and a function made
 * inside would be new on each render.
 */
const loadShownFirst = ({ viewableItems }: { viewableItems: ViewToken<MessageRow>[] }) =>
  loadFirst(viewableItems.map(({ item }) => item));

export interface MediaGridProps {
  messages: readonly MessageRow[];
  onImage(message: MessageRow): void;
  onVideo(message: MessageRow): void;
}

/**
 * `actions` gathers `onImage` and `onVideo`, which go on to each tile unchanged.
 */
export function MediaGrid({ messages, ...actions }: MediaGridProps) {
  const t = useT();
  // Zero until the first layout. The list waits for a real width, as the size of a tile would be
  // negative before that.
  const [width, setWidth] = useState(0);
  // `reverse` works in place, so `viewerItems` has to return an array that nobody else holds.
  const items = useMemo(() => viewerItems(messages).reverse(), [messages]);
  // Rounded down so that three tiles and two gaps never exceed the row. With a width of 322 and a
  // gap of 4, (322 − 8) / 3 gives 104, and two points stay free at the end.
  const size = Math.floor((width - (COLUMNS - 1) * GAP) / COLUMNS);
  return (
    <View style={styles.area} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      {width > 0 && (
        <FlatList
          data={items}
          keyExtractor={({ id }) => id}
          numColumns={COLUMNS}
          // With columns, these count rows of tiles.
          initialNumToRender={6}
          maxToRenderPerBatch={4}
          windowSize={5}
          columnWrapperStyle={styles.row}
          onViewableItemsChanged={loadShownFirst}
          renderItem={({ item }) => <MediaTile m={item} size={size} {...actions} />}
          ListEmptyComponent={<EmptyState icon="image" title={t('web.chat.noMedia')} />}
        />
      )}
    </View>
  );
}

type MediaTileProps = Omit<MediaGridProps, 'messages'> & { m: MessageRow; size: number };

/**
 * A video gets a plain tile with its marks and loads no picture here; other messages are drawn by
 * `LiveImage`.
 */
function MediaTile({ m, size, onImage, onVideo }: MediaTileProps) {
  const t = useT();
  const { c } = useTheme();
  const tile = [styles.tile, { width: size, height: size, backgroundColor: c['surface-3'] }];
  if (m.kind === 'video') {
    // Without a file name the label is filled with an empty string, and `trim` removes a space
    // this may leave at either end.
    const label = t('mob.bubble.playVideo', { name: m.fileName ?? '' }).trim();
    return (
      <Tap role="button" aria-label={label} onPress={() => onVideo(m)} style={tile}>
        <VideoMarks duration={m.duration} at="bottom" />
      </Tap>
    );
  }
  // The key ties the picture to its message: if the tile is given another one, `LiveImage` starts
  // afresh and keeps no state of the last.
  const label = m.fileName || t('mob.bubble.openImage');
  return (
    <View style={tile}>
      <LiveImage compact key={m.id} m={m} ratio={1} label={label} onPress={() => onImage(m)} />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { flex: 1, marginHorizontal: GUTTER },
  row: { gap: GAP, marginBottom: GAP },
  tile: { borderRadius: radius.sm, overflow: 'hidden' },
});
