/** The bottom tab bar, in a fixed order, with the number of unread chats. */

import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { CountBadge } from '#/ui/feedback/Badge';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * A new id also needs an entry in `TABS`; the types don't demand one, and without it the tab is
 * never drawn.
 */
export type TabId = 'chats' | 'calls' | 'spaces' | 'contacts' | 'settings';

/**
 * Covers a tab without the bar's top border and bottom inset. With an inset of 34 the whole bar is
 * at least 1 + 58 + 34 = 93 high.
 */
export const TAB_BAR_MIN_HEIGHT = 58;

/**
 * The order here is the order on screen.
 */
const TABS: readonly { id: TabId; label: TextKey; icon: IconName }[] = [
  { id: 'chats', label: 'mob.tab.chats', icon: 'chat' },
  { id: 'calls', label: 'mob.tab.calls', icon: 'phone' },
  { id: 'spaces', label: 'shared.space.navigation', icon: 'grid' },
  { id: 'contacts', label: 'mob.tab.contacts', icon: 'people' },
  { id: 'settings', label: 'mob.tab.settings', icon: 'gear' },
];

export interface TabBarProps {
  tab: TabId;
  /** Called for the selected tab too. */
  onTab(id: TabId): void;
  /**
   * Goes to the `chats` tab alone.
   */
  unread: number;
  /**
   * Works purely as a filter on `TABS`, so its order and any duplicates have no effect:
   * `['settings', 'chats']` still shows chats first.
   */
  tabs: readonly TabId[];
}

/**
 * Holds no selection of its own. A press just calls `onTab`, and the highlight moves once the
 * parent passes the new `tab`. If `tab` is not among `tabs`, no tab is highlighted.
 */
export function TabBar({ tab, onTab, unread, tabs }: TabBarProps) {
  const t = useT();
  const { c } = useTheme();
  const insets = useSafeAreaInsets();
  // Equal shares are too narrow for the longer labels once they are enlarged.
  const share = { flexBasis: useIsTextLarge() ? 'auto' : 0 } as const;
  // The side insets are added to the bar's own small padding, while the bottom inset is padding
  // below the tabs, so the bar's background reaches the window's edge there.
  return (
    <View role="navigation">
      <View
        role="tablist"
        style={[
          styles.bar,
          {
            backgroundColor: c.surface,
            borderTopColor: c.line,
            paddingBottom: insets.bottom,
            paddingLeft: insets.left + space.xs,
            paddingRight: insets.right + space.xs,
          },
        ]}
      >
        {TABS.filter(({ id }) => tabs.includes(id)).map(({ id, label, icon }) => {
          const selected = id === tab;
          // With 3 unread, the accessible label of the chats tab is built from its name and 3;
          // with 0 it is the plain name, as on the other tabs.
          const count = id === 'chats' ? unread : 0;
          // Serves as both the visible text and the accessible label, so a screen reader gets the
          // full name even where the single line is shrunk or cut off.
          const name = t(label);
          return (
            <Tap
              key={id}
              role="tab"
              aria-selected={selected}
              aria-label={count > 0 ? t('mob.tab.unreadLabel', { label: name, count }) : name}
              onPress={() => onTab(id)}
              style={[styles.tab, share]}
            >
              <View>
                <Icon
                  name={icon}
                  color={c[selected ? 'accent' : 'fg-3']}
                  stroke={selected ? 2.2 : 1.8}
                />
                <CountBadge count={count} style={[styles.badge, { borderColor: c.surface }]} />
              </View>
              <AppText
                size={11}
                cap="chrome"
                weight={selected ? '600' : '500'}
                tone={selected ? 'accent' : 'fg-3'}
                numberOfLines={1}
                adjustsFontSizeToFit
                minimumFontScale={0.8}
              >
                {name}
              </AppText>
            </Tap>
          );
        })}
      </View>
    </View>
  );
}

/**
 * With a `flexBasis` of 0, `flexGrow` makes the tabs equally wide; with `auto`, each starts from
 * the width of its label and they share what is left. The badge is positioned absolutely, so a
 * count appearing doesn't shift the icon.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', borderTopWidth: 1 },
  tab: {
    flexGrow: 1,
    flexShrink: 1,
    minHeight: TAB_BAR_MIN_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    borderRadius: radius.md,
  },
  // It may reach beyond its tab.
  badge: { position: 'absolute', left: space.md, top: -space.sm, borderWidth: 1.5 },
});
