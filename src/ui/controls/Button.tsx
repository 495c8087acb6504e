/** The standard button, and the row in which buttons share the width. */
import { createContext, type ReactNode, useContext } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useSinglePress } from '#/ui/state/useSinglePress';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, radius, space, TOUCH } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Icon, type IconName } from './Icon';
import { Spinner } from './Spinner';
import { Tap } from './Tap';

export type ButtonVariant = 'primary' | 'secondary' | 'danger' | 'danger-ghost' | 'ghost';

/**
 * The ink colours label, icon and spinner alike. A variant without a fill shows what is behind it,
 * and one without an edge gets no border. The Record type makes a variant that is missing here a
 * compile error.
 */
const LOOKS: Record<ButtonVariant, { ink: ColorToken; fill?: ColorToken; edge?: ColorToken }> = {
  primary: { ink: 'accent-fg', fill: 'accent' },
  secondary: { ink: 'fg', fill: 'control' },
  danger: { ink: 'danger-fg', fill: 'danger' },
  'danger-ghost': { ink: 'danger', edge: 'line-strong' },
  ghost: { ink: 'fg-2' },
};

export interface ButtonProps {
  label: string;
  onPress(): void;
  variant?: ButtonVariant;
  size?: 'md' | 'sm';
  icon?: IconName;
  disabled?: boolean;
  /** Shows a spinner and ignores presses. */
  busy?: boolean;
  /** For screen readers. */
  hint?: string;
  style?: StyleProp<ViewStyle>;
}

/**
 * Tells a button that it stands in a ButtonRow, at any depth and without a prop on each button.
 * Outside a row the default, false, applies and the button keeps its own width rules.
 */
const InRow = createContext(false);

export function Button(props: ButtonProps) {
  const { label, variant = 'primary', size = 'md', icon, disabled, busy } = props;
  const { c } = useTheme();
  const onPress = useSinglePress(props.onPress);
  const { ink, fill, edge } = LOOKS[variant];
  // Both states block presses, but only disabled fades the button. A busy one keeps its full
  // colour, so that the spinner stays easy to see.
  const isInert = !!disabled || !!busy;
  const iconSize = size === 'sm' ? 16 : 18;
  // Built once and placed in one of two spots: instead of the icon if there is one, otherwise
  // centred over the hidden label.
  const spinner = <Spinner size={iconSize} color={c[ink]} />;
  // The label stays in the layout under the spinner, so that the button keeps its width.
  const isLabelCovered = busy && !icon;
  // Later styles win, so the caller's style can override the fill, the edge and the sizes. The
  // context is read inside the array, but as the first operand of its condition, so the hook runs
  // on every render. Nothing may return before it.
  return (
    <Tap
      feedback={variant === 'primary' || variant === 'danger' ? 'onFill' : 'surface'}
      role="button"
      aria-label={label}
      accessibilityHint={props.hint}
      aria-disabled={isInert}
      aria-busy={!!busy}
      disabled={isInert}
      onPress={onPress}
      style={[
        styles.button,
        styles[size],
        useContext(InRow) && styles.share,
        fill && { backgroundColor: c[fill] },
        edge && { borderWidth: 1, borderColor: c[edge] },
        disabled && styles.dimmed,
        props.style,
      ]}
    >
      {icon && (busy ? spinner : <Icon name={icon} size={iconSize} color={c[ink]} stroke={2} />)}
      <AppText
        size={size === 'sm' ? 'body' : 'input'}
        weight="600"
        tone={ink}
        style={[styles.label, isLabelCovered && styles.hidden]}
      >
        {label}
      </AppText>
      {isLabelCovered && <View style={styles.spinner}>{spinner}</View>}
    </Tap>
  );
}

/** Buttons side by side. They wrap onto further lines when their labels don't fit. */
export function ButtonRow({ children }: { children: ReactNode }) {
  return (
    <InRow value={true}>
      <View style={styles.row}>{children}</View>
    </InRow>
  );
}

/**
 * In a row, a button starts at the width of its content, but at least 96, and then grows into the
 * space left on its line. Three buttons therefore need 288 plus two gaps to stay side by side. The
 * hidden label only turns transparent, which is what preserves the width under the spinner.
 */
const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingVertical: space.sm,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  md: { minHeight: 48, paddingHorizontal: space.lg },
  sm: { minHeight: TOUCH, paddingHorizontal: space.md },
  share: { flexGrow: 1, maxWidth: '100%', minWidth: 96 },
  dimmed: { opacity: 0.45 },
  label: { flexShrink: 1, textAlign: 'center' },
  hidden: { opacity: 0 },
  spinner: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: space.sm },
});
