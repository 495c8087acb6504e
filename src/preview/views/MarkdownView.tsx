/** A markdown file as formatted text. Its formulas, diagrams and SVG blocks open on their own. */
import { memo, useMemo } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { blockSource, type PreviewSource } from '#/model/messages/messageBlocks';
import { renderBatches } from '#/preview/listPieces';
import { AppText } from '#/ui/controls/AppText';
import { MessageText } from '#/ui/richText/MessageText';
import { GUTTER, space } from '#/ui/theme/tokens';
import { type MarkdownItem, markdownItems } from './markdownItems';

/**
 * The text becomes a flat array of weighted items, and a `FlatList` renders one `Item` for each.
 * The weights go to `renderBatches`, whose result is spread onto the list as props. An item with a
 * string is drawn as plain text, while one with a block goes to `MessageText` together with the
 * range of the block to show. `locked` and `onNested` pass through the view to the items
 * unchanged.
 */
interface ItemSetting {
  locked: boolean;
  onNested(source: PreviewSource): void;
}

interface MarkdownViewProps extends ItemSetting {
  text: string;
  bottom: number;
}

const TEXT_SIZE = 15;

/**
 * `setting` is a new object on each render, but its fields are spread as separate props, so the
 * memo of `Item` can still find them equal.
 */
export const MarkdownView = memo(({ text, bottom, ...setting }: MarkdownViewProps) => {
  // Depends on `text` alone, so a change of `bottom` or `locked` doesn't parse the file again.
  const items = useMemo(() => markdownItems(text), [text]);
  const batches = useMemo(() => renderBatches(items.map(({ weight }) => weight)), [items]);
  return (
    <FlatList
      tabIndex={0}
      data={items}
      renderItem={({ item }) => <Item item={item} {...setting} />}
      {...batches}
      contentContainerStyle={[styles.page, { paddingBottom: GUTTER + bottom }]}
    />
  );
});

const Item = memo(({ item, locked, onNested }: ItemSetting & { item: MarkdownItem }) => {
  const { content, range, isContinued } = item;
  // Only a piece that starts a block gets the gap above it. With a gap on continued pieces too, a
  // long block would show seams where it was cut.
  return (
    <View style={!isContinued && styles.block}>
      {typeof content === 'string' ? (
        <AppText size={TEXT_SIZE} cap="none" selectable={!locked}>
          {content}
        </AppText>
      ) : (
        <MessageText
          isDocument
          blocks={[content]}
          range={range}
          size={TEXT_SIZE}
          locked={locked}
          onDraw={() => onNested(blockSource(content)!)}
        />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  page: { paddingHorizontal: GUTTER, paddingTop: GUTTER - space.xs },
  block: { paddingTop: space.xs },
});
