/** The colours that a note can have, and the choice of none. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { keyIn, useT } from '#/i18n/t';
import { NOTE_COLORS, noteDot } from '#/spaces/notes/noteLook';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, TOUCH } from '#/ui/theme/tokens';

/**
 * Offers the note colours as a group of round radio buttons, led by `undefined` for no colour. A
 * press only reports the key to the caller. No choice is kept here, so the ring moves once the new
 * `value` comes in.
 */
const CHOICES = [undefined, ...NOTE_COLORS.keys()];

export interface ColorChoiceProps {
  value?: string;
  disabled: boolean;
  /**
   * No colour is reported as null, although it is a missing `value` on the way in.
   */
  onChange(key: string | null): void;
}

/**
 * The memo holds while the caller passes the same `onChange`, which is why NoteEditor wraps its
 * own in useCallback.
 */
export const ColorChoice = memo(function ColorChoice(props: ColorChoiceProps) {
  const { value, disabled, onChange } = props;
  const t = useT();
  const { c } = useTheme();
  return (
    <View role="radiogroup" aria-label={t('mob.space.note.color')} style={styles.choices}>
      {CHOICES.map((key) => {
        // Compares the colours, not the keys, so a `value` without a dot colour selects the choice
        // of none.
        const isOn = noteDot(key) === noteDot(value);
        return (
          <Tap
            key={key ?? 'none'}
            role="radio"
            aria-label={t(keyIn('mob.space.color', key ?? 'none'))}
            aria-checked={isOn}
            aria-disabled={disabled}
            disabled={disabled}
            onPress={() => onChange(key ?? null)}
            style={[styles.disc, styles.ring, { borderColor: isOn ? c.accent : 'transparent' }]}
          >
            <View
              style={[styles.disc, styles.swatch, { backgroundColor: noteDot(key) ?? c.control }]}
            >
              {!key && <Icon name="block" size={18} />}
            </View>
          </Tap>
        );
      })}
    </View>
  );
});

/**
 * The ring always has its border, transparent when off, so selecting a colour shifts nothing.
 */
const styles = StyleSheet.create({
  choices: { flexDirection: 'row', flexWrap: 'wrap' },
  disc: { alignItems: 'center', justifyContent: 'center', borderRadius: radius.pill },
  ring: { width: TOUCH, height: TOUCH, borderWidth: 2, overflow: 'hidden' },
  swatch: { width: 32, height: 32 },
});
