/** A sticker: a large emoji with its caption on a coloured tile. */
import { StyleSheet, Text, View } from 'react-native';
import type { CardProps, MessageCard } from '#/chat/cards/messageCard';
import { useT } from '#/i18n/t';
import { stickerById, stickerKey } from '#/model/bodies/stickers';
import { AppText } from '#/ui/controls/AppText';
import { radius, space } from '#/ui/theme/tokens';

/**
 * In a message the tile is a fixed square. In the picker it has no width of its own, so the cell
 * around it decides. `as const` keeps the caption names as literal types instead of plain strings.
 */
const SIZES = {
  message: {
    tile: { width: 132, height: 132, gap: space.xs },
    emoji: { fontSize: 50, lineHeight: 62 },
    caption: 'bodyLg',
  },
  pick: {
    tile: { height: 88, gap: space.xxs },
    emoji: { fontSize: 28, lineHeight: 36 },
    caption: 'caption',
  },
} as const;

export function StickerTile({ id, size = 'message' }: { id: string; size?: keyof typeof SIZES }) {
  const t = useT();
  const sticker = stickerById(id);
  // An id that is not a known sticker draws nothing, so callers need no check of their own.
  if (!sticker) return null;
  const { tile, emoji, caption } = SIZES[size];
  // One hue colours both parts: the tile at 90% lightness and the caption at 18%, which keeps dark
  // text on a pale ground for any hue. The emoji ignores the system font size, because it has to
  // fit a tile of fixed height.
  return (
    <View style={[styles.tile, tile, { backgroundColor: `hsl(${sticker.hue}, 75%, 90%)` }]}>
      <Text aria-hidden allowFontScaling={false} style={[styles.emoji, emoji]}>
        {sticker.emoji}
      </Text>
      <AppText
        size={caption}
        weight="700"
        cap="chrome"
        numberOfLines={2}
        style={[styles.caption, { color: `hsl(${sticker.hue}, 60%, 18%)` }]}
      >
        {t(stickerKey(id))}
      </AppText>
    </View>
  );
}

/**
 * Leaves the size out, so a bubble gets the `message` tile. A message without a sticker leaves
 * just the padded view.
 */
function StickerInBubble({ bubble: { m } }: CardProps) {
  return <View style={styles.inBubble}>{m.sticker && <StickerTile id={m.sticker.id} />}</View>;
}

export const stickerCard: MessageCard = { Content: StickerInBubble };

const styles = StyleSheet.create({
  tile: { alignItems: 'center', justifyContent: 'center', borderRadius: radius.lg },
  // Android fades emoji whose text colour is the translucent default.
  emoji: { color: 'black' },
  caption: { textAlign: 'center', paddingHorizontal: space.xs },
  inBubble: { paddingTop: space.xs },
});
