/** A boxed note or warning within a screen, announced when it appears. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';

export interface NoticeProps {
  children: ReactNode;
  tone?: 'info' | 'neutral' | 'success' | 'warn' | 'danger';
  title?: string;
  icon?: IconName;
  /**
   * Spread into the `TextButton`, `busy` included.
   */
  action?: { label: string; onPress(): void; busy?: boolean };
  /** Adds a close button. */
  onDismiss?(): void;
  /**
   * Matters for the other tones only; a "danger" notice is an alert whatever is given here.
   */
  role?: 'alert';
  style?: StyleProp<ViewStyle>;
}

export function Notice(props: NoticeProps) {
  const { children, tone = 'info', title, icon, action, onDismiss } = props;
  const t = useT();
  const { c } = useTheme();
  // `ink` names the colour of the title and text, `mark` that of the icon. Whatever else an entry
  // holds is collected in `box` and used as a style, so a style property added to a tone reaches
  // the outer View without further code. That is how "danger" gets a border where the other tones
  // get a fill. `as const` keeps the colour names as literal types, which `tone` and the lookup in
  // `c` need.
  const { ink, mark, ...box } = (
    {
      info: { ink: 'fg', mark: 'accent', backgroundColor: c['accent-soft'] },
      neutral: { ink: 'fg-2', mark: 'fg-2', backgroundColor: c.inset },
      success: { ink: 'fg', mark: 'success', backgroundColor: alpha(c.success, 0.14) },
      warn: { ink: 'warn-fg', mark: 'warn-fg', backgroundColor: alpha(c.warn, 0.14) },
      danger: { ink: 'danger', mark: 'danger', borderWidth: 1, borderColor: c.danger },
    } as const
  )[tone];
  // A phone held sideways has the width for it, but not the height.
  const isSideways = useIsWindowLow();
  // Large text in an upright window moves the button below the text; held sideways, it stays
  // beside it even with large text. The hook has to stand before the `&&`: behind it, it would be
  // skipped on some renders, and React needs the same hooks on each.
  const isActionBelow = useIsTextLarge() && !isSideways;
  // Stays undefined without an action and then renders nothing. The style comes after the spread,
  // so the place of the button is decided here.
  const button = action && (
    <TextButton
      size="small"
      tone={tone === 'warn' ? 'warn-fg' : 'accent'}
      {...action}
      style={isActionBelow ? styles.below : styles.beside}
    />
  );
  // The button is placed in one of two spots, inside the text column or after it, and never in
  // both. The caller's style comes last and can override the look of the tone.
  return (
    <View
      role={tone === 'danger' ? 'alert' : props.role}
      aria-live="polite"
      style={[styles.box, isActionBelow && styles.fromTop, box, props.style]}
    >
      <View style={styles.content}>
        {icon && <Icon name={icon} size={18} color={c[mark]} />}
        <View style={styles.texts}>
          {!!title && (
            <AppText size="ui" weight="600" tone={ink}>
              {title}
            </AppText>
          )}
          <AppText size="small" tone={ink} cap="none">
            {children}
          </AppText>
          {isActionBelow && button}
        </View>
      </View>
      {!isActionBelow && button}
      {onDismiss && (
        <IconButton icon="close" size={18} label={t('mob.notice.dismiss')} onPress={onDismiss} />
      )}
    </View>
  );
}

/**
 * `beside` caps the button at 40% of the width, so that a long label leaves room for the text.
 */
const styles = StyleSheet.create({
  box: { flexDirection: 'row', alignItems: 'center', borderRadius: radius.md },
  // The close button of a tall notice stays in view.
  fromTop: { alignItems: 'flex-start' },
  content: { flex: 1, flexDirection: 'row', gap: space.sm, padding: space.md },
  texts: { flex: 1, gap: space.xxs },
  beside: { maxWidth: '40%' },
  // The button's own padding stands in for the box's.
  below: { alignSelf: 'flex-end', marginRight: -space.md, marginBottom: -space.md },
});
