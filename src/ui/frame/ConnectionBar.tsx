/** The bar above the app that shows the state of the connection. */

import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { TextButton } from '#/ui/controls/TextButton';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, type ColorToken, GUTTER, type Palette, space } from '#/ui/theme/tokens';
import type { ConnectionNotice } from './connectionState';

/**
 * `fill` is a finished colour because some states mix in transparency; `ink` is a token name, as
 * the text and the button take it as their `tone`.
 */
interface Look {
  text: TextKey;
  fill: string;
  ink: ColorToken;
  mark: ReactNode;
}

/**
 * There is no default case: with null excluded, each state returns, and under strict type checks a
 * new state without a case fails to compile.
 */
function lookOf(state: Exclude<ConnectionNotice, null>, c: Palette): Look {
  switch (state) {
    case 'offline':
      return {
        text: 'mob.conn.offline',
        fill: alpha(c.warn, 0.15),
        ink: 'warn-fg',
        mark: <Icon name="wifiOff" size={18} color={c['warn-fg']} />,
      };
    case 'connecting':
      return {
        text: 'mob.chat.connecting',
        fill: c['accent-soft'],
        ink: 'accent',
        mark: <Spinner size={16} color={c.accent} />,
      };
    case 'restored':
      return {
        text: 'web.chat.conn.restored',
        fill: alpha(c.success, 0.15),
        ink: 'fg',
        mark: <Icon name="wifi" size={18} color={c.success} />,
      };
  }
}

export interface ConnectionBarProps {
  state: ConnectionNotice;
  /**
   * The insets are padding inside the bar, so its colour also fills the area behind them. `top` is
   * added to the minimum height too: an inset of 24 gives 64, which leaves 40 for the content.
   */
  top: number;
  left: number;
  right: number;
  onRetry(): void;
}

export function ConnectionBar({ state, top, left, right, onRetry }: ConnectionBarProps) {
  const t = useT();
  const { c } = useTheme();
  const isLarge = useIsTextLarge();
  // This return must stay below the hooks, since their order has to be the same whether or not the
  // bar shows.
  if (!state) return null;
  const { text, fill, ink, mark } = lookOf(state, c);
  // Only the offline state has a button; the right padding then shrinks to `space.xs`.
  const canRetry = state === 'offline';
  // The outer view puts the opaque surface colour under the fill, which is only 15% opaque when
  // offline or restored. With large text the inner view stops being a row, so the button drops
  // below the text.
  return (
    <View aria-live="polite" style={{ backgroundColor: c.surface }}>
      <View
        style={[
          styles.row,
          {
            backgroundColor: fill,
            minHeight: 40 + top,
            paddingTop: top,
            paddingLeft: left + GUTTER,
            paddingRight: right + (canRetry ? space.xs : GUTTER),
          },
        ]}
      >
        <View style={styles.mark}>{mark}</View>
        <View style={[styles.fill, !isLarge && styles.row]}>
          <AppText size="small" tone={ink} style={[styles.text, !isLarge && styles.fill]}>
            {t(text)}
          </AppText>
          {canRetry && (
            <TextButton
              size="small"
              tone={ink}
              label={t('mob.common.retry')}
              onPress={onRetry}
              style={isLarge && styles.below}
            />
          )}
        </View>
      </View>
    </View>
  );
}

/**
 * `mark` is as wide as the 18 point icons, so the 16 point spinner doesn't shift the text. The
 * negative margin of `below` cancels the text's bottom padding.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  mark: { width: 18, alignItems: 'center' },
  fill: { flex: 1 },
  text: { paddingVertical: space.sm },
  below: { alignSelf: 'flex-end', marginTop: -space.sm },
});
