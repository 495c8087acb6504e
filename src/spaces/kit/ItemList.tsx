/** The list of the forms or draws in a space, with its empty state and its "new" button. */
import { FlatList, StyleSheet } from 'react-native';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { FAB_ROOM, Fab } from '#/ui/controls/Fab';
import type { IconName } from '#/ui/controls/Icon';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { bodyColumn } from '#/ui/frame/Body';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { Stack } from '#/ui/layout/stacks';
import { useRefreshControl } from '#/ui/state/useRefreshControl';
import { GUTTER, space as spacing } from '#/ui/theme/tokens';

/**
 * Generic, so that each kind of item brings its own `describe`, texts and icon, while the list
 * itself needs only an id and a title.
 */
export interface ItemListProps<Item> {
  space: Pick<SpaceHandle, 'refresh' | 'canWrite'>;
  items: readonly Item[];
  /** The parts of an item's second line. Screen readers get only the status. */
  describe(item: Item): [status: string, ...counts: string[]];
  icon: IconName;
  /**
   * `empty` and `emptyHint` show only without items and `note` only with them. `create` labels the
   * new button, which is absent when the user can't write.
   */
  texts: { empty: string; emptyHint: string; note: string; create: string };
  error?: string;
  onOpen(id: string): void;
  onNew(): void;
}

export function ItemList<Item extends { id: string; title: string }>(props: ItemListProps<Item>) {
  const { space, items, describe, icon, texts, error, onOpen, onNew } = props;
  const refreshControl = useRefreshControl(space.refresh);
  // The first part must be the status, as it serves twice. For ["Open", "3 answers"] the second
  // line reads "Open · 3 answers", while the spoken label is the title followed by "Open".
  function renderItem({ item }: { item: Item }) {
    const parts = describe(item);
    return (
      <Card flush>
        <ListRow
          icon={icon}
          title={item.title}
          subtitle={parts.join(' · ')}
          label={`${item.title}. ${parts[0]}`}
          onPress={() => onOpen(item.id)}
        />
      </Card>
    );
  }
  // The button is a sibling of the list, not its footer, so it doesn't scroll away with the rows.
  // The error does stand in the footer, and shows there even when the list is empty.
  return (
    <>
      <FlatList
        data={items}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        ListEmptyComponent={<EmptyState icon={icon} title={texts.empty} hint={texts.emptyHint} />}
        ListFooterComponent={
          <Stack gap="sm" style={styles.footer}>
            <ErrorText>{error}</ErrorText>
            {items.length > 0 && <Muted>{texts.note}</Muted>}
          </Stack>
        }
        refreshControl={refreshControl}
        contentContainerStyle={styles.rows}
      />
      {space.canWrite && <Fab label={texts.create} onPress={onNew} />}
    </>
  );
}

/**
 * `flexGrow` stretches the content to the full height when there are few rows or none. The bottom
 * padding leaves room for the button, so the last row can be scrolled clear of it.
 */
const styles = StyleSheet.create({
  rows: {
    ...bodyColumn,
    flexGrow: 1,
    gap: spacing.sm,
    padding: GUTTER,
    paddingBottom: FAB_ROOM + spacing.xl,
  },
  footer: { paddingTop: spacing.sm },
});
