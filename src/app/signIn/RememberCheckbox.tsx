/** Whether the sign-in stays on this device, and what either choice means. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

/**
 * The parent owns the value. `onToggle` carries no new value, so the parent derives it from its
 * own state.
 */
export interface RememberCheckboxProps {
  isOn: boolean;
  disabled: boolean;
  onToggle(): void;
}

/**
 * Keeps no state of its own: the box, the tick and the hint all follow `isOn`, so a tap shows only
 * once the parent passes a new value.
 */
export function RememberCheckbox({ isOn, disabled, onToggle }: RememberCheckboxProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <Tap
      role="checkbox"
      aria-checked={isOn}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onToggle}
      style={styles.row}
    >
      <View
        style={[
          styles.box,
          isOn
            ? { backgroundColor: c.accent, borderColor: c.accent }
            : { backgroundColor: c.surface, borderColor: c['field-line'] },
        ]}
      >
        {isOn && <Icon name="check" size={16} stroke={2.6} color={c['accent-fg']} />}
      </View>
      <View style={styles.texts}>
        <AppText weight="500">{t('shared.remember.label')}</AppText>
        <AppText size="meta" tone="fg-3">
          {t(isOn ? 'shared.remember.hintOn' : 'shared.remember.hintOffApp')}
        </AppText>
      </View>
    </Tap>
  );
}

/**
 * The side margins of -8 cancel the padding of 8, so the content stays aligned with its
 * surroundings while the tappable area reaches 8 further on both sides. The box has 22 - 2 × 1.5 =
 * 19 inside its border, enough for the tick of 16. `flex: 1` lets a long hint wrap within the row.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    gap: 12,
    marginTop: 6,
    marginHorizontal: -8,
    padding: 8,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  box: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: 6,
  },
  texts: { flex: 1, gap: 2 },
});
