/** The shortcuts to dashboards above a group's messages. The dashboard's code loads when one opens. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { lazySheet } from '#/ui/frame/lazySheet';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { useGroupDashboards } from './useGroupDashboards';

/**
 * The import has to stay inside the function. A static import of the modal at the top would load
 * its code together with the group's chat.
 */
export const GroupDashboardModal = lazySheet(
  async () => (await import('./GroupDashboardModal')).GroupDashboardModal,
);

export interface GroupDashboardsProps {
  group: ChatRow;
  userId: UserId;
  chats: readonly ChatRow[];
}

export function GroupDashboards({ group, userId, chats }: GroupDashboardsProps) {
  const { c } = useTheme();
  // Without the fourth argument the list leaves out dashboards whose shortcut in the chat is
  // switched off.
  const dashboards = useGroupDashboards(group.id, userId, chats);
  // Holds the id and not the entry, so that every render takes the entry from the latest list and
  // a changed title reaches the open modal.
  const [openId, setOpenId] = useState<string>();
  const item = dashboards.find(({ moduleId }) => moduleId === openId);
  // Otherwise a dashboard that was withdrawn while open would reopen by itself when it returns.
  if (openId && !item) setOpenId(undefined);
  // Must come after the hooks, whose number may not change between renders, and after the reset
  // above, which is also needed when the last dashboard is withdrawn.
  if (dashboards.length === 0) return null;
  // The modal is keyed by the module, so that another dashboard gets a fresh modal with its own
  // filters and never inherits those of the one before.
  return (
    <View style={[styles.bar, { backgroundColor: c.surface, borderBottomColor: c.divider }]}>
      <ChipRow scroll>
        {dashboards.map(({ moduleId, title }) => (
          <View key={moduleId} style={styles.shortcut}>
            <Chip
              icon="chart"
              endIcon="chevronRight"
              label={title}
              onPress={() => setOpenId(moduleId)}
            />
          </View>
        ))}
      </ChipRow>
      {item && (
        <GroupDashboardModal
          key={item.moduleId}
          {...{ group, item, userId, chats }}
          onClose={() => setOpenId(undefined)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { borderBottomWidth: 1, paddingVertical: space.xxs },
  shortcut: { maxWidth: 280 },
});
