/** The general row of lists, menus and settings. It is a button when it has `onPress`. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CheckMark, RadioMark } from '#/ui/choices/marks';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { Muted } from '#/ui/controls/texts';
import { useIsTextLarge, useTextScale } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { useRowInset } from './rowInset';

export interface ListRowProps {
  title: string;
  /** A person's own colour, see `nameColor`. */
  titleColor?: string;
  /** A text is shown as a muted second line, anything else as it is. */
  subtitle?: ReactNode;
  icon?: IconName;
  /** In place of the icon: an avatar, a thumbnail. */
  left?: ReactNode;
  /** The current value: at the end of the row, or below the title when the text is enlarged. */
  value?: string;
  /** Inside the pressable area: a badge, an amount. It moves like `value`. */
  right?: ReactNode;
  /** Buttons of their own, after the pressable area. */
  actions?: ReactNode;
  onPress?(): void;
  onLongPress?(): void;
  /** Offers the long press to screen readers as an action of this name. */
  longPressLabel?: string;
  /** By default on pressable rows that have no `tone`. */
  chevron?: boolean;
  /** In place of the chevron. */
  endIcon?: IconName;
  /** Colours a row that is an action rather than a way to another page. */
  tone?: 'accent' | 'danger';
  /** Makes the row a checkbox, or with `radio` a radio button. */
  checked?: boolean;
  radio?: boolean;
  expanded?: boolean;
  busy?: boolean;
  disabled?: boolean;
  /** Lines of the title. By default two, and as many as it needs when the text is enlarged. */
  numberOfLines?: number;
  /** For screen readers; by default they read the row's texts. */
  label?: string;
  hint?: string;
}

/** Actions that would leave the row less than this move to a line of their own. */
const WIDTH_BEFORE_ACTIONS = 128;

export function ListRow(props: ListRowProps) {
  const { onPress, onLongPress, checked, radio, expanded, busy, disabled, actions } = props;
  const textScale = useTextScale();
  const style = [
    styles.row,
    useRowInset(GUTTER),
    !!actions && [styles.beforeActions, { flexBasis: WIDTH_BEFORE_ACTIONS * textScale }],
    disabled && styles.dimmed,
  ];
  const isInert = !!disabled || !!busy;
  const content = <Content {...props} />;
  const row =
    onPress || onLongPress ? (
      <Tap
        role={checked === undefined ? 'button' : radio ? 'radio' : 'checkbox'}
        aria-label={props.label}
        accessibilityHint={props.hint}
        aria-checked={checked}
        aria-expanded={expanded}
        aria-busy={busy}
        aria-disabled={isInert}
        disabled={isInert}
        onPress={onPress}
        onLongPress={onLongPress}
        {...(props.longPressLabel && {
          accessibilityActions: [{ name: 'longpress', label: props.longPressLabel }],
          onAccessibilityAction: onLongPress,
        })}
        style={style}
      >
        {content}
      </Tap>
    ) : (
      <View style={style}>{content}</View>
    );
  if (!actions) return row;
  return (
    <View style={styles.withActions}>
      {row}
      <View style={styles.actions}>{actions}</View>
    </View>
  );
}

function Content(props: ListRowProps) {
  const { title, subtitle, icon, left, value, right, tone } = props;
  const { c } = useTheme();
  const isLarge = useIsTextLarge();
  const numberOfLines = props.numberOfLines ?? (isLarge ? undefined : 2);
  return (
    <>
      {left ?? (icon && <Icon name={icon} color={c[tone ?? 'accent']} />)}
      <View style={styles.texts}>
        <AppText
          size="input"
          weight="600"
          tone={tone}
          numberOfLines={numberOfLines}
          style={props.titleColor ? { color: props.titleColor } : undefined}
        >
          {title}
        </AppText>
        {typeof subtitle === 'string'
          ? subtitle !== '' && <Muted cap="ui">{subtitle}</Muted>
          : subtitle}
        {!!value && isLarge && <AppText tone="fg-2">{value}</AppText>}
        {!!right && isLarge && <View style={styles.below}>{right}</View>}
      </View>
      {!!value && !isLarge && (
        <AppText tone="fg-2" style={styles.value}>
          {value}
        </AppText>
      )}
      {!isLarge && right}
      <EndMark {...props} />
    </>
  );
}

function EndMark(props: ListRowProps) {
  const { busy, checked, radio, expanded, chevron, endIcon, onPress, tone } = props;
  const { c } = useTheme();
  if (busy) return <Spinner size={18} />;
  if (checked !== undefined)
    return radio ? <RadioMark checked={checked} tone={tone} /> : <CheckMark checked={checked} />;
  if (endIcon) return <Icon name={endIcon} size={18} />;
  if (!(chevron ?? (onPress && !tone))) return null;
  const name = expanded === undefined ? 'chevronRight' : expanded ? 'chevronUp' : 'chevronDown';
  return <Icon name={name} size={18} color={c['fg-3']} />;
}

const styles = StyleSheet.create({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingVertical: space.sm,
  },
  withActions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingRight: space.xs,
  },
  actions: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center' },
  beforeActions: { flexGrow: 1, maxWidth: '100%', paddingRight: space.xs },
  texts: { flex: 1, minWidth: 0, gap: space.xxs },
  value: { maxWidth: '45%', textAlign: 'right' },
  below: { alignItems: 'flex-start' },
  dimmed: { opacity: 0.5 },
});
