/** The frame of a tab's screen: the title, and below it the content, kept above the keyboard. */

import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { useTheme } from '#/ui/theme/theme';
import { fontSize, GUTTER, space } from '#/ui/theme/tokens';
import { KeyboardSafe } from './KeyboardSafe';
import { HeaderWhileRoomy } from './WhileRoomy';

export interface ScreenProps {
  title: string;
  children?: ReactNode;
  /** Shown at the right end of the header. */
  right?: ReactNode;
  /**
   * When it is given, the header gains a back button, a tighter left padding and the `display`
   * title size; without it the title is 26 and starts at the gutter.
   */
  onBack?(): void;
  /**
   * Read only together with `onBack`; a missing label falls back to the translated
   * `mob.chat.back`.
   */
  backLabel?: string;
}

/** The tab bar adds the bottom inset. */
export function Screen({ title, children, right, onBack, backLabel }: ScreenProps) {
  const t = useT();
  const { c } = useTheme();
  // Renamed because the `right` prop already names the content at the header's end.
  const { top, left, right: rightInset } = useSafeAreaInsets();
  // The insets pad the frame, not the header, so they still apply when the header is hidden for
  // lack of room. `KeyboardSafe` puts its own `paddingBottom` after this style, so a bottom
  // padding given here would be overridden.
  return (
    <KeyboardSafe
      style={[
        {
          backgroundColor: c.surface,
          paddingTop: top,
          paddingLeft: left,
          paddingRight: rightInset,
        },
      ]}
    >
      <HeaderWhileRoomy style={[styles.header, !!onBack && styles.withBack]}>
        {onBack && (
          <IconButton
            icon="back"
            label={backLabel ?? t('mob.chat.back')}
            color={c.fg}
            onPress={onBack}
          />
        )}
        <AppText
          heading={1}
          numberOfLines={2}
          size={onBack ? fontSize.display : 26}
          weight="600"
          style={styles.title}
        >
          {title}
        </AppText>
        {right}
      </HeaderWhileRoomy>
      {children}
    </KeyboardSafe>
  );
}

/**
 * `withBack` follows `header` in the style array, which is what lets its smaller `paddingLeft`
 * win. The title's `flex: 1` takes the free width and pushes `right` to the edge.
 */
const styles = StyleSheet.create({
  header: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingLeft: GUTTER,
    paddingRight: space.xs,
    paddingVertical: space.xs,
  },
  withBack: { paddingLeft: space.xs },
  title: { flex: 1, textAlign: 'left' },
});
