/** A pill for filters, quick choices and removable entries, and the row that holds them. */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { selectedState } from '#/ui/controls/selectedState';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space, TOUCH } from '#/ui/theme/tokens';

export interface ChipProps {
  label: string;
  onPress(): void;
  on?: boolean;
  role?: 'button' | 'checkbox' | 'radio' | 'tab';
  icon?: IconName;
  /** After the label: a cross on a removable entry, a chevron on a menu. */
  endIcon?: IconName;
  /** A formatted number after the label. */
  count?: string;
  disabled?: boolean;
  /** Marks a choice that still has to be made. */
  invalid?: boolean;
  /** One by default; 0 never shortens the label. */
  numberOfLines?: number;
  accessibilityLabel?: string;
  hint?: string;
}

function stateOf({ role = 'button', on }: ChipProps): object {
  if (role === 'button') return on === undefined ? {} : selectedState(on);
  return role === 'tab' ? { 'aria-selected': !!on } : { 'aria-checked': !!on };
}

export function Chip(props: ChipProps) {
  const {
    label,
    onPress,
    on,
    role = 'button',
    endIcon,
    count,
    disabled,
    numberOfLines = 1,
  } = props;
  const { c } = useTheme();
  const icon = props.icon ?? (role === 'checkbox' && on ? 'check' : undefined);
  const iconColor = c[on ? 'accent' : 'fg-2'];
  const look = on
    ? { borderColor: c.accent, backgroundColor: c['accent-soft'] }
    : { borderColor: c[props.invalid ? 'danger' : 'line-strong'] };
  return (
    <Tap
      role={role}
      aria-label={props.accessibilityLabel ?? (count ? `${label}, ${count}` : label)}
      accessibilityHint={props.hint}
      {...stateOf(props)}
      aria-disabled={!!disabled}
      disabled={disabled}
      hitSlop={space.xs}
      onPress={onPress}
      style={[styles.chip, look, disabled && styles.dimmed]}
    >
      {icon && <Icon name={icon} size={16} stroke={2} color={iconColor} />}
      <AppText
        weight={on ? '600' : '500'}
        tone={on ? 'accent' : 'fg'}
        numberOfLines={numberOfLines}
        style={styles.label}
      >
        {label}
      </AppText>
      {!!count && (
        <AppText size="meta" weight="600" tone="accent">
          {count}
        </AppText>
      )}
      {endIcon && <Icon name={endIcon} size={16} color={iconColor} />}
    </Tap>
  );
}

export interface ChipRowProps {
  children: ReactNode;
  /** One line that scrolls sideways and brings its own gutters. Otherwise the chips wrap. */
  scroll?: boolean;
  role?: 'radiogroup' | 'tablist' | 'group';
  label?: string;
}

export function ChipRow({ children, scroll, role, label }: ChipRowProps) {
  if (!scroll)
    return (
      <View role={role} aria-label={label} style={styles.wrap}>
        {children}
      </View>
    );
  return (
    <ScrollView
      horizontal
      role={role}
      // Scroll views ignore `aria-label` on the phone.
      accessibilityLabel={label}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={styles.stripContent}
    >
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  // The margin and the hit slop bring the touch target to its full height.
  chip: {
    maxWidth: '100%',
    minHeight: TOUCH - 2 * space.xs,
    marginVertical: space.xs,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderWidth: 1,
    borderRadius: radius.xl,
    overflow: 'hidden',
  },
  dimmed: { opacity: 0.5 },
  label: { flexShrink: 1 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.sm },
  strip: { flexGrow: 0, flexShrink: 0 },
  stripContent: { alignItems: 'center', gap: space.sm, paddingHorizontal: GUTTER },
});
