/** The tiles of a group call, in one or two columns that fill the space. Many tiles scroll. */
import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { VideoView } from '#/platform/calls/VideoView';
import { Icon } from '#/ui/controls/Icon';
import { Avatar } from '#/ui/pictures/Avatar';
import { radius, space } from '#/ui/theme/tokens';
import { CallText, night, SHADE, WHITE } from './callLook';
import type { GridTile } from './callStage';

/**
 * Up to this many rows share the visible height. Two columns hold six tiles in three rows, so the
 * seventh tile makes a fourth row and starts the scrolling.
 */
const MOST_FITTED_ROWS = 3;
const SCROLLING_TILE_HEIGHT = 180;

/**
 * Two renders settle the tile height. The first works from an estimate, then onLayout reports the
 * real height of the scroll view and the rows are divided again. A rotation or any other layout
 * change goes the same way.
 */
export function CallGrid({ tiles }: { tiles: readonly GridTile[] }) {
  const { height: windowHeight } = useWindowDimensions();
  // Undefined until the first layout. Until then 60% of the window height stands in for it.
  const [measured, setMeasured] = useState<number>();
  const columns = tiles.length > 2 ? 2 : 1;
  // An empty list gives ceil(0 / 1) = 0, so the lower bound of 1 keeps the division below from
  // dividing by zero.
  const rows = Math.max(1, Math.ceil(tiles.length / columns));
  const scrolls = rows > MOST_FITTED_ROWS;
  // The gap taken off here is added back on the next line, so fitted rows fill the view exactly:
  // 600 high with 3 rows gives 200 for each cell. The bound at 0 keeps a very low view from
  // producing a negative height.
  const fitted = Math.max(0, (measured ?? windowHeight * 0.6) / rows - space.sm);
  const height = (scrolls ? SCROLLING_TILE_HEIGHT : fitted) + space.sm;
  return (
    <ScrollView
      scrollEnabled={scrolls}
      onLayout={({ nativeEvent }) => setMeasured(nativeEvent.layout.height)}
      style={styles.grid}
      contentContainerStyle={styles.tiles}
    >
      {tiles.map((tile) => (
        // A tile that is alone in its row grows to the full width.
        <View key={tile.id} style={[styles.cell, { height, width: `${100 / columns}%` }]}>
          <Tile tile={tile} />
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * A video track replaces the avatar. The note is joined to the label twice: with a comma for the
 * screen reader, and with the label isolated in the visible badge, so that a name in the other
 * writing direction doesn't reorder the text around it.
 */
function Tile({ tile }: { tile: GridTile }) {
  const { name, hue, photo, label = name, note, video, mirror, muted, speaking } = tile;
  return (
    <View
      accessible
      role="group"
      aria-label={note ? `${label}, ${note}` : label}
      style={styles.tile}
    >
      {video ? (
        <VideoView track={video} mirror={mirror} />
      ) : (
        <Avatar {...{ name, hue, photo }} size={72} dark />
      )}
      {speaking && <View style={styles.speaking} />}
      <View style={styles.badge}>
        {muted && <Icon name="micOff" size={14} color={WHITE} />}
        <CallText size="meta" weight="600" cap="chrome" numberOfLines={1} style={styles.name}>
          {note ? `${isolate(label)} · ${note}` : label}
        </CallText>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  grid: { flex: 1, flexBasis: 0, alignSelf: 'stretch', marginHorizontal: space.sm },
  tiles: { flexDirection: 'row', flexWrap: 'wrap' },
  cell: { flexGrow: 1, padding: space.xs },
  tile: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.lg,
    overflow: 'hidden',
    backgroundColor: night['surface-3'],
  },
  speaking: {
    ...StyleSheet.absoluteFill,
    borderRadius: radius.lg,
    borderWidth: 2,
    borderColor: night.success,
  },
  badge: {
    position: 'absolute',
    left: space.sm,
    bottom: space.sm,
    maxWidth: '90%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.sm,
    paddingVertical: space.xxs,
    borderRadius: radius.pill,
    backgroundColor: SHADE,
  },
  name: { flexShrink: 1 },
});
