/** Sets the number of winners. Holding a button doesn't repeat, because each step may be sent. */
import { StyleSheet } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Row } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

export interface WinnersStepperProps {
  /**
   * The caller owns the number. If it ignores `onChange`, the number on the screen stays as it is.
   */
  value: number;
  /**
   * Gets the new number, not the difference: a press on plus at 3 passes 4.
   */
  onChange(value: number): void;
}

/**
 * The range is kept only by disabling the buttons: minus stops at 1 and plus at `LIMITS.winners`.
 * A value that is already outside the range is shown as it is and not corrected.
 */
export function WinnersStepper({ value, onChange }: WinnersStepperProps) {
  const t = useT();
  const filled = { backgroundColor: useTheme().c.control };
  // Also part of both button labels, so that a screen reader says what becomes less or more.
  const label = t('mob.draw.winners');
  return (
    <Row>
      <AppText size="input" style={styles.label}>
        {label}
      </AppText>
      <IconButton
        icon="minus"
        label={`${t('mob.draw.winnersLess')}: ${label}`}
        disabled={value <= 1}
        onPress={() => onChange(value - 1)}
        style={filled}
      />
      <AppText
        role="status"
        aria-live="polite"
        aria-label={`${label}: ${value}`}
        size="title"
        weight="700"
        style={styles.value}
      >
        {formatNumber(value)}
      </AppText>
      <IconButton
        icon="plus"
        label={`${t('mob.draw.winnersMore')}: ${label}`}
        disabled={value >= LIMITS.winners}
        onPress={() => onChange(value + 1)}
        style={filled}
      />
    </Row>
  );
}

/**
 * The minimum width keeps the buttons in place when the number goes from 9 to 10.
 */
const styles = StyleSheet.create({
  label: { flex: 1 },
  value: { minWidth: space.xxl, textAlign: 'center' },
});
