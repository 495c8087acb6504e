/** The twelve keys of the PIN pad. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
import type { PadLayout } from './padLayout';

export interface PinKeysProps {
  /** The number of digits so far. */
  entered: number;
  onDigit(digit: string): void;
  onDelete(): void;
  /** Leaves the biometric key usable. */
  disabled: boolean;
  /**
   * Without it the bottom left place stays blank.
   */
  onBiometric?(): void;
}

/**
 * Each string is one row and is spread into its digits. The 0 is missing here because it shares
 * the last row with the biometric and delete keys.
 */
const ROWS = ['123', '456', '789'];

export function PinKeys(props: PinKeysProps & { layout: PadLayout }) {
  const { entered, onDigit, onDelete, disabled, onBiometric } = props;
  const { keySize, gap } = props.layout;
  const t = useT();
  const { c } = useTheme();
  // Columns stand twice as far apart as rows. With keys of 76 and a gap of 13, the columns are 26
  // apart and a row is 3 × 76 + 2 × 26 = 280 wide.
  const row = [styles.row, { gap: gap * 2 }];
  // A key of 76 gets an icon of 32, and its digit a size of 29. The digits ignore the system's
  // font scale, because the keys don't grow with it.
  const iconSize = Math.round(keySize * 0.42);
  const digitKey = (digit: string) => (
    <Key
      key={digit}
      label={digit}
      size={keySize}
      fill={c.control}
      disabled={disabled}
      onPress={() => onDigit(digit)}
    >
      <AppText size={Math.round(keySize * 0.38)} weight="500" allowFontScaling={false}>
        {digit}
      </AppText>
    </Key>
  );
  // The blank view has the width of a key, which keeps the 0 in the middle column when there is no
  // biometric key. Delete is also disabled while nothing is entered.
  return (
    <View style={{ gap }}>
      {ROWS.map((digits) => (
        <View key={digits} style={row}>
          {[...digits].map(digitKey)}
        </View>
      ))}
      <View style={row}>
        {onBiometric ? (
          <Key label={t('mob.pin.biometric')} size={keySize} onPress={onBiometric}>
            <Icon name="fingerprint" size={iconSize} color={c.accent} />
          </Key>
        ) : (
          <View style={{ width: keySize }} />
        )}
        {digitKey('0')}
        <Key
          label={t('mob.pin.delete')}
          size={keySize}
          disabled={disabled || entered === 0}
          onPress={onDelete}
        >
          <Icon name="backspace" size={iconSize} />
        </Key>
      </View>
    </View>
  );
}

interface KeyProps {
  label: string;
  size: number;
  /**
   * Left out for the biometric and delete keys, which then have no background.
   */
  fill?: string;
  disabled?: boolean;
  onPress(): void;
  children: ReactNode;
}

/**
 * Calls onPress without arguments, so the press event doesn't reach the callbacks. A disabled key
 * is dimmed, ignores presses and is marked as disabled for screen readers.
 */
function Key({ label, size, fill, disabled = false, onPress, children }: KeyProps) {
  const look = { width: size, height: size, backgroundColor: fill };
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={() => onPress()}
      style={[styles.key, look, disabled && styles.dimmed]}
    >
      {children}
    </Tap>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  key: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
  dimmed: { opacity: 0.4 },
});
