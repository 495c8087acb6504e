/**
 * The signed-in app, or the demo: bars above, the list with its tabs, the open chat beside it or, on
 * a phone, over it, and whatever covers both.
 */
import { useEffect } from 'react';
import { StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { useAccount } from '#/app/account/useAccount';
import { useAppLocked } from '#/lock/appLock';
import { splitLayout } from '#/ui/frame/splitLayout';
import { useCallCovering } from '#/ui/overlays/callCovering';
import { useTheme } from '#/ui/theme/theme';
import { DetailPane } from './DetailPane';
import { eachFeature } from './eachFeature';
import { ListPane } from './ListPane';
import { PaneInsets } from './PaneInsets';
import { TopBars, useTopBars } from './TopBars';
import { useOpenChat } from './useOpenChat';

export function MainScreen() {
  const { c } = useTheme();
  const { navigation, features } = useAccount();
  const locked = useAppLocked();
  useEffect(() => {
    if (!locked) navigation.seeOpenChat();
  }, [locked, navigation]);
  const { width, height } = useWindowDimensions();
  const { split, listWidth } = splitLayout(width, height);
  const chat = useOpenChat();
  const bars = useTopBars(split, chat);
  const hasBars = bars.length > 0;
  const isInCall = useCallCovering();
  const isCovered = !split && chat !== undefined;
  return (
    <View style={[styles.screen, { backgroundColor: c.surface }]}>
      {hasBars && <TopBars bars={bars} />}
      <PaneInsets without="top" when={hasBars}>
        <View role="main" aria-hidden={isInCall} style={[styles.panes, isInCall && styles.covered]}>
          <ListPane isCovered={isCovered} width={split ? listWidth : undefined} />
          {(split || chat) && <DetailPane chat={chat} split={split} />}
        </View>
      </PaneInsets>
      {eachFeature(features, ({ Overlay }) => Overlay && <Overlay />)}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // Keeps the Tab key of browsers out of the panes.
  covered: { visibility: 'hidden' } as ViewStyle,
  panes: { flex: 1, flexDirection: 'row' },
});
