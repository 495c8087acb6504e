/**
 * The signed-in app, or the demo: bars above, the list with its tabs, the open chat beside it or, on
 * a phone, over it, and whatever covers both.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useShell } from '#/app/shell/shell';
import { useOpenChat } from '#/app/shell/useOpenChat';
import { useAppLocked } from '#/lock/appLock';
import { BarOffsetContext } from '#/ui/frame/barOffset';
import { splitLayout } from '#/ui/frame/splitLayout';
import { useTheme } from '#/ui/theme/theme';
import { DetailPane } from './DetailPane';
import { ListPane } from './ListPane';
import { PaneInsets } from './PaneInsets';
import { Sheets } from './Sheets';
import { TopBar, useTopBar } from './TopBar';

export function MainScreen() {
  const { c } = useTheme();
  const { navigation } = useShell();
  const locked = useAppLocked();
  useEffect(() => {
    if (!locked) navigation.seeOpenChat();
  }, [locked, navigation]);
  const { width, height } = useWindowDimensions();
  const { split, listWidth } = splitLayout(width, height);
  const chat = useOpenChat();
  const bar = useTopBar(split, chat);
  const [barHeight, setBarHeight] = useState(0);
  const isCovered = !split && chat !== undefined;
  return (
    <BarOffsetContext.Provider value={bar ? barHeight : 0}>
      <View style={[styles.screen, { backgroundColor: c.surface }]}>
        {bar && <TopBar {...bar} onHeight={setBarHeight} />}
        <PaneInsets without="top" when={bar !== undefined}>
          <View style={styles.panes}>
            <ListPane isCovered={isCovered} width={split ? listWidth : undefined} />
            {(split || chat) && <DetailPane chat={chat} split={split} />}
          </View>
        </PaneInsets>
        <Sheets />
      </View>
    </BarOffsetContext.Provider>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  panes: { flex: 1, flexDirection: 'row' },
});
