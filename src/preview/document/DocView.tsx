/** A word-processing document as one scrolling list, of which only the near items are drawn. */
import { memo, useEffect, useMemo, useRef } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { Figure } from '#/preview/figures/Figure';
import { NoteList } from '#/preview/figures/NoteList';
import { renderBatches } from '#/preview/listPieces';
import type { DocBlock } from '#/preview/readers/word/blocks';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { DocGrid } from './DocGrid';
import { type DocItem, docItems, itemWeight } from './docItems';
import { BODY_SIZE, Paragraph } from './Paragraph';
import type { RunSetting } from './runs';

interface DocViewProps {
  blocks: readonly DocBlock[];
  locked: boolean;
  width: number;
  bottom: number;
}

/** Longer lines are hard to read, so a wide window gets margins. */
const MAX_TEXT_WIDTH = 760;
/**
 * Time for the list to draw and measure the items near the estimated offset before the jump is
 * tried again.
 */
const JUMP_RETRY_MS = 120;

/**
 * The blocks become a flat list of items, whose weights decide the batches in which the list draws
 * them. Everything the items share, including the jump to an anchor, travels in `how`.
 */
export function DocView({ blocks, locked, width, bottom }: DocViewProps) {
  const { c } = useTheme();
  const list = useRef<FlatList<DocItem>>(null);
  const retry = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A retry still pending when the preview closes is dropped.
  useEffect(() => () => clearTimeout(retry.current), []);
  const items = useMemo(() => docItems(blocks), [blocks]);
  const batches = useMemo(() => renderBatches(items.map(itemWeight)), [items]);
  // `Item` is memoised and compares `how` by identity, so a new object in each render would redraw
  // every item on screen. It changes only with the items, the lock or the theme's colours.
  const how = useMemo((): RunSetting => {
    function jump(name: string) {
      // Only paragraphs that are items themselves are searched, and the first match wins. An
      // unknown name gives -1 and the jump does nothing.
      const index = items.findIndex(
        ({ block }) => block.t === 'p' && block.anchors?.includes(name),
      );
      if (index >= 0) list.current?.scrollToIndex({ index, animated: false });
    }
    return {
      size: BODY_SIZE,
      links: locked ? undefined : c.accent,
      ground: c.surface,
      locked,
      jump,
    };
  }, [items, locked, c]);
  // The padding below splits what is left over. A window of 1000 px gives a room of 760 and 120 at
  // each side; in a narrow one each side gets exactly the gutter.
  const room = Math.min(MAX_TEXT_WIDTH, width - 2 * GUTTER);
  return (
    <FlatList
      ref={list}
      tabIndex={0}
      data={items}
      renderItem={({ item }) => <Item item={item} how={how} room={room} />}
      {...batches}
      onScrollToIndexFailed={({ index, averageItemLength }) => {
        // The item hasn't been measured yet. Scrolling towards it makes the list draw it.
        list.current?.scrollToOffset({ offset: index * averageItemLength, animated: false });
        // A newer jump replaces the pending retry, so the list doesn't spring back to an older
        // target. If the item is still unmeasured at the retry, the failure handler runs again and
        // estimates anew. For index 40 and an average length of 50 it scrolls to 2000 first.
        clearTimeout(retry.current);
        retry.current = setTimeout(
          () => list.current?.scrollToIndex({ index, animated: false }),
          JUMP_RETRY_MS,
        );
      }}
      contentContainerStyle={{
        paddingHorizontal: (width - room) / 2,
        paddingTop: GUTTER,
        paddingBottom: GUTTER + bottom,
      }}
    />
  );
}

interface ItemProps {
  item: DocItem;
  how: RunSetting;
  room: number;
}

const Item = memo((props: ItemProps) => {
  const t = useT();
  // The label stands above an item that has a `zone`, and `endsHeader` draws the closing line
  // below one, so a single item can have both.
  const { zone, endsHeader } = props.item;
  return (
    <>
      {zone && (
        <View style={zone === 'footer' && styles.footer}>
          <Rule />
          <AppText size="caption" tone="fg-3">
            {t(zone === 'header' ? 'shared.preview.header' : 'shared.preview.footer')}
          </AppText>
        </View>
      )}
      <Block {...props} />
      {endsHeader && <Rule />}
    </>
  );
});

/**
 * `isContinued` matters only to notes, the one kind here that is told whether it carries on from
 * an earlier item.
 */
function Block({ item: { block, isContinued }, how, room }: ItemProps) {
  switch (block.t) {
    case 'p':
      return <Paragraph block={block} room={room} how={how} />;
    case 'table':
      return <DocGrid table={block} room={room} how={how} />;
    case 'picture':
      return <Figure figure={block} room={room} />;
    case 'break':
      return <Rule />;
    case 'notes':
      return (
        <NoteList
          notes={block.notes}
          isComments={block.comments}
          isContinued={isContinued}
          locked={how.locked}
        />
      );
  }
}

/** Android dashes only a border that runs all round, so this clips such a box to its top edge. */
function Rule() {
  const { c } = useTheme();
  return (
    <View style={styles.rule}>
      <View style={[styles.dashes, { borderColor: c['line-strong'] }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { marginTop: space.md },
  rule: { height: 1, marginVertical: space.sm, overflow: 'hidden' },
  dashes: { height: space.xs, borderWidth: 1, borderStyle: 'dashed' },
});
