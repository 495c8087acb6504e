/** The PIN pad: title, message, one dot for each digit, the keys, and links below them. */
import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import { PIN_LENGTH } from '#/lock/pin';
import { AppText } from '#/ui/controls/AppText';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { Row } from '#/ui/layout/stacks';
import { Logo } from '#/ui/pictures/Logo';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';
import { PinKeys, type PinKeysProps } from './PinKeys';
import { padLayout } from './padLayout';

/**
 * Everything that PinKeys needs passes through here, and the pad uses only the number of entered
 * digits itself.
 */
export interface PinPadProps extends PinKeysProps {
  title: string;
  message: string;
  /** Shows the message and the dots as a warning. */
  bad: boolean;
  footer?: ReactNode;
}

/** Two lines, so that the keys don't move when the message changes. */
const MESSAGE_HEIGHT = 40;
/**
 * Positions from 0 to PIN_LENGTH - 1, which Dots compares with the number entered.
 */
const DOTS = Array.from({ length: PIN_LENGTH }, (_, at) => at);

export function PinPad({ title, message, bad, footer, ...keys }: PinPadProps) {
  const { width, height, fontScale } = useWindowDimensions();
  const { top, bottom } = useWindowInsets();
  // Worked out again when the window changes, for instance on rotation. A window of 400 × 800 with
  // insets of 50 gives keys of 76, the upper limit, below the header. At 800 × 400 with insets of
  // 24 the header moves beside the keys, and (400 - 24 - 56) / 4.5 gives keys of 71.
  const layout = padLayout(width, height, top + bottom);
  // The room kept for the message grows with the font scale, so at 1.5 it is 60 high. A bad
  // message also gets the alert role, so that screen readers treat it as urgent.
  return (
    <View style={[styles.pad, layout.isWide && styles.wide]}>
      <View style={styles.header}>
        <Logo size={layout.isCompact ? 40 : 60} />
        <AppText heading={1} size="heading" weight="700" style={styles.centred}>
          {title}
        </AppText>
        <AppText
          role={bad ? 'alert' : undefined}
          aria-live="polite"
          tone={bad ? 'danger' : 'fg-2'}
          cap="none"
          style={[styles.centred, { minHeight: MESSAGE_HEIGHT * fontScale }]}
        >
          {message}
        </AppText>
        <Dots entered={keys.entered} bad={bad} />
      </View>
      <View style={styles.keys}>
        <PinKeys {...keys} layout={layout} />
        <Row wrap style={styles.footer}>
          {footer}
        </Row>
      </View>
    </View>
  );
}

/**
 * Screen readers meet the dots as one image whose label gives the count and never the digits. With
 * 2 entered, the dots at 0 and 1 are filled.
 */
function Dots({ entered, bad }: { entered: number; bad: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const filled = bad ? c.danger : c.accent;
  // A warning colours the empty dots too, so it shows even when no digit is left.
  const empty = bad ? c.danger : c['field-line'];
  return (
    <View
      accessible
      role="img"
      aria-label={t('mob.pin.digits', { n: entered, total: PIN_LENGTH })}
      style={styles.dots}
    >
      {DOTS.map((at) => (
        <View
          key={at}
          style={[
            styles.dot,
            at < entered
              ? { borderColor: filled, backgroundColor: filled }
              : { borderColor: empty },
          ]}
        />
      ))}
    </View>
  );
}

/**
 * The wide style follows pad in the style list and so overrides its column direction. The header
 * may shrink to leave room for the keys, and the footer keeps its minimum height even without
 * links.
 */
const styles = StyleSheet.create({
  pad: { alignSelf: 'stretch', alignItems: 'center', gap: space.xl },
  wide: { flexDirection: 'row', justifyContent: 'space-evenly' },
  header: { flexShrink: 1, width: '100%', maxWidth: 320, alignItems: 'center', gap: space.sm },
  centred: { textAlign: 'center' },
  dots: { flexDirection: 'row', gap: space.lg },
  dot: { width: 14, height: 14, borderWidth: 1.5, borderRadius: radius.pill },
  keys: { alignItems: 'center', gap: space.sm },
  footer: { minHeight: TOUCH, justifyContent: 'center' },
});
