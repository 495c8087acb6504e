/** The sticker picker. One tap sends. */
import { StyleSheet, View } from 'react-native';
import { useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { useT } from '#/i18n/t';
import { encodeSticker, STICKERS, stickerKey } from '#/model/bodies/stickers';
import { Tap } from '#/ui/controls/Tap';
import { Sheet } from '#/ui/overlays/Sheet';
import { radius, space } from '#/ui/theme/tokens';
import { StickerTile } from './StickerTile';

export function StickerSheet({ visible, onClose }: SheetHostProps<'sticker'>) {
  const t = useT();
  const { composing } = useChatView();
  // The sheet is closed before the sticker is shared, so the picker is already on its way out when
  // the message is sent. An id that gives no body closes the sheet and sends nothing.
  function send(id: string) {
    const body = encodeSticker(id);
    onClose();
    if (body) composing.share(body);
  }
  // Unmounts at once, so that a second tap can't land on a sheet that is fading out.
  if (!visible) return null;
  // `visible` is not passed on, since this point is reached only while it is true.
  return (
    <Sheet title={t('shared.sticker.title')} onClose={onClose}>
      <View style={styles.grid}>
        {STICKERS.map(({ id }) => (
          <View key={id} style={styles.cell}>
            <Tap
              role="button"
              aria-label={t('shared.sticker.send', { name: t(stickerKey(id)) })}
              onPress={() => send(id)}
              style={styles.button}
            >
              <StickerTile id={id} size="pick" />
            </Tap>
          </View>
        ))}
      </View>
    </Sheet>
  );
}

/**
 * Three cells of 33.33% fit in one row, and the next one wraps. The negative margin of the grid
 * offsets the cells' own padding at both sides, so the outer tiles line up with the sheet's
 * content.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -space.xs },
  cell: { width: '33.33%', padding: space.xs },
  button: { borderRadius: radius.lg, overflow: 'hidden' },
});
