/** The four tabs of a cash book. With large text the bar scrolls instead of cutting its labels. */
import { ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { bodyColumn } from '#/ui/frame/Body';
import { Divider } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

/**
 * Draws one row of tabs with a divider below it and keeps no state of its own: the parent passes
 * in the selected name and hears of a press through onTab, even when that tab is already selected.
 * Each row of this table pairs a tab's name with its text key. Both the tab type and the rendered
 * buttons come from it, so a new row extends both, in display order.
 */
const TABS = [
  ['overview', 'mob.ledger.tabOverview'],
  ['txns', 'mob.ledger.tabTxns'],
  ['debts', 'mob.ledger.tabDebts'],
  ['accounts', 'mob.ledger.tabAccounts'],
] as const;

export type LedgerTab = (typeof TABS)[number][0];

export function LedgerTabs({ tab, onTab }: { tab: LedgerTab; onTab(tab: LedgerTab): void }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View>
      <ScrollView
        horizontal
        role="tablist"
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={bodyColumn}
        contentContainerStyle={styles.tabs}
      >
        {TABS.map(([name, key]) => (
          <Tap
            key={name}
            role="tab"
            aria-selected={name === tab}
            onPress={() => onTab(name)}
            style={[styles.tab, { borderColor: name === tab ? c.accent : 'transparent' }]}
          >
            <AppText size="ui" weight="600" cap="chrome" tone={name === tab ? 'accent' : 'fg-2'}>
              {t(key)}
            </AppText>
          </Tap>
        ))}
      </ScrollView>
      <Divider />
    </View>
  );
}

/**
 * Growing on both the container and the tabs shares out spare width while the labels fit. The
 * border is there on unselected tabs too, only transparent, so selecting one doesn't shift its
 * label.
 */
const styles = StyleSheet.create({
  tabs: { flexGrow: 1 },
  tab: {
    flexGrow: 1,
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: space.xs,
    borderBottomWidth: 2,
  },
});
