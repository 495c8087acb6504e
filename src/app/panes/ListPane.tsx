/** The tabs and the bar that switches them. On a phone an open chat covers it as a whole. */
import { useRef } from 'react';
import { Keyboard, StyleSheet, View, type ViewStyle } from 'react-native';
import { unreadChats } from '#/app/account/listedChats';
import { useAccount } from '#/app/account/useAccount';
import { useStorePart } from '#/base/store';
import { TabBar, type TabId } from '#/ui/frame/TabBar';
import { TabPane } from '#/ui/frame/TabPane';
import { useTheme } from '#/ui/theme/theme';
import { useEachFeature } from './eachFeature';
import { PaneInsets } from './PaneInsets';

export interface ListPaneProps {
  isCovered: boolean;
  /** Undefined fills the whole window. */
  width?: number;
}

/**
 * Mounts the selected tab and the kept ones already visited, and shows one of them. While a chat
 * covers the list the tabs stay mounted but count as not shown, so they keep their state.
 */
export function ListPane({ isCovered, width }: ListPaneProps) {
  const { chats, navigation, features } = useAccount();
  const { c } = useTheme();
  const selected = useStorePart(navigation.state, ({ tab }) => tab);
  const unread = useStorePart(chats, unreadChats);
  const tabs = features.flatMap(({ tab }) => tab ?? []);
  const isOffered = useEachFeature((feature) => feature.tab?.useIsOffered);
  // Results are matched to features by position, so `isOffered` must hold an entry for every
  // feature, even one without a tab. Only false hides a tab; undefined counts as offered.
  const offered = features.flatMap(({ tab }, at) => (tab && isOffered[at] !== false ? tab.id : []));
  // `add` returns the set itself, so the current tab is already in it when the next lines read it.
  const visited = useRef(new Set<TabId>()).current.add(selected);
  // Going from `spaces` to `chats` keeps `spaces` mounted, as it is kept and visited, until it is
  // no longer offered. `settings` isn't marked as kept and unmounts when left.
  const mounted = tabs.filter(
    ({ id, isKept }) => id === selected || (isKept && visited.has(id) && offered.includes(id)),
  );
  const toTab = (tab: TabId) => {
    Keyboard.dismiss();
    navigation.toTab(tab);
  };
  return (
    <View
      aria-hidden={isCovered}
      style={[
        width ? [styles.beside, { width, borderRightColor: c.line }] : styles.whole,
        isCovered && styles.covered,
      ]}
    >
      <PaneInsets without="right" when={width !== undefined}>
        <View style={styles.tabs}>
          {mounted.map(({ id, Pane }) => (
            <TabPane key={id} shown={id === selected && !isCovered}>
              <Pane />
            </TabPane>
          ))}
        </View>
        <TabBar tab={selected} onTab={toTab} unread={unread} tabs={offered} />
      </PaneInsets>
    </View>
  );
}

const styles = StyleSheet.create({
  beside: { borderRightWidth: 1 },
  whole: { flex: 1 },
  tabs: { flex: 1 },
  // Browsers would still step into covered controls with the Tab key; the phone skips this.
  covered: { visibility: 'hidden' } as ViewStyle,
});
