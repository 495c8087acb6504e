/** The menu of the composer's attach button: everything that can be sent besides text. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { canAttach } from '#/media/attach/attach';
import type { AttachKind } from '#/media/attach/types';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { ListRow } from '#/ui/layout/ListRow';
import { afterSheet } from '#/ui/overlays/MessageSheet';
import { Sheet } from '#/ui/overlays/Sheet';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

/** A system picker must not start while the sheet's window is still closing. */
const PICKER_AFTER_MS = 320;
/**
 * Both the width and the height of the coloured square behind an icon, so the tile stays square.
 */
const TILE = 40;

export interface AttachSheetProps {
  /**
   * AttachSheet keeps no open state of its own. The owner has to turn this false when `onClose` is
   * called.
   */
  visible: boolean;
  onClose(): void;
  /**
   * Runs some time after the press, once the delay for the closing sheet is over, and not inside
   * the press itself.
   */
  onSelect(kind: AttachKind): void;
  /**
   * Leaving out this handler or `onPoll` removes its row from the menu, so the caller decides here
   * what a conversation offers.
   */
  onSticker?(): void;
  onPoll?(): void;
}

interface Choice {
  label: TextKey;
  icon: IconName;
  /**
   * An angle on the HSL colour wheel, in degrees. ChoiceRow derives both the tile and the icon
   * colour from it.
   */
  hue: number;
}

/**
 * The rows appear in this order, ahead of the sticker and the poll. A kind that `canAttach`
 * refuses gets no row.
 */
const KINDS: readonly (Choice & { kind: AttachKind })[] = [
  { kind: 'media', label: 'mob.attach.media', icon: 'image', hue: 250 },
  { kind: 'camera', label: 'mob.attach.camera', icon: 'camera', hue: 330 },
  { kind: 'video', label: 'mob.media.video', icon: 'video', hue: 0 },
  { kind: 'file', label: 'mob.attach.file', icon: 'fileText', hue: 200 },
  { kind: 'location', label: 'mob.attach.location', icon: 'place', hue: 150 },
  { kind: 'contact', label: 'mob.attach.contact', icon: 'person', hue: 30 },
];
const STICKER: Choice = { label: 'shared.sticker.title', icon: 'sticker', hue: 48 };
const POLL: Choice = { label: 'shared.poll.title', icon: 'checklist', hue: 280 };

export function AttachSheet({ visible, onClose, onSelect, onSticker, onPoll }: AttachSheetProps) {
  const t = useT();
  // Closing comes first, and `run` is called in the same press while the sheet is still going
  // away. So each `run` passed in has to postpone its own work: the attachment kinds use a timer,
  // the sticker and the poll `afterSheet`. The label doubles as the React key and must therefore
  // differ between choices.
  function row(choice: Choice, run: () => void) {
    function onPress() {
      onClose();
      run();
    }
    return <ChoiceRow key={choice.label} {...choice} onPress={onPress} />;
  }
  return (
    <Sheet
      flush
      visible={visible}
      title={t('mob.attach.title')}
      closeLabel={t('mob.attach.close')}
      onClose={onClose}
    >
      {KINDS.filter(({ kind }) => canAttach(kind)).map((choice) =>
        row(choice, () => setTimeout(() => onSelect(choice.kind), PICKER_AFTER_MS)),
      )}
      {onSticker && row(STICKER, () => afterSheet(onSticker))}
      {onPoll && row(POLL, () => afterSheet(onPoll))}
    </Sheet>
  );
}

function ChoiceRow({ label, icon, hue, onPress }: Choice & { onPress(): void }) {
  const t = useT();
  const isDark = useTheme().name === 'dark';
  // The theme changes only the lightness. Hue 250 gives a tile of hsl(250, 70%, 92%) under an icon
  // of 38% lightness in a light theme, and 24% under 72% in the dark one, so the icon stands out
  // in both.
  const backgroundColor = `hsl(${hue}, 70%, ${isDark ? 24 : 92}%)`;
  const tile = (
    <View style={[styles.tile, { backgroundColor }]}>
      <Icon name={icon} color={`hsl(${hue}, 65%, ${isDark ? 72 : 38}%)`} />
    </View>
  );
  return (
    <ListRow title={t(label)} label={t(label)} left={tile} chevron={false} onPress={onPress} />
  );
}

const styles = StyleSheet.create({
  tile: {
    width: TILE,
    height: TILE,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
