/** The search bar that takes the header's place. It steps through lines and filters lists. */

import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import { MAX_FINDS } from '#/model/files/previewLines';
import { type Choose, isLineView, type PreviewState } from '#/preview/previewState';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { IconButton } from '#/ui/controls/IconButton';
import { FindField } from '#/ui/fields/FindField';
import { space } from '#/ui/theme/tokens';

/**
 * Edits the query and moves the current match, both through `choose`, and keeps no state of its
 * own. The typed query goes into the preview's state, and the results come back in `content`, from
 * which the counter is made. Submitting the field steps on like the down arrow. The arrows appear
 * only for loaded content in a line view, as the other views have a count but no current match.
 */
interface FindBarProps {
  content: PreviewContent;
  state: PreviewState;
  choose: Choose;
}

/**
 * The order of the cases matters: an empty query shows nothing, an archive counts its entries and
 * a table its listed rows. Only what remains is counted by matches.
 */
function countText({ load, state, entries, listed, matches }: PreviewContent): string {
  if (!state.query) return '';
  if (load.status === 'zip') return t('shared.preview.items', { count: entries.length });
  if (state.view === 'table') return t('shared.preview.rows', { count: listed.length });
  // Has to come before the position, which would otherwise read "1/0".
  if (matches.length === 0) return t('shared.preview.none');
  // `match` counts from 0, so the first of 12 matches reads "1/12". At MAX_FINDS matches a plus
  // follows the total.
  return `${state.match + 1}/${matches.length}${matches.length === MAX_FINDS ? '+' : ''}`;
}

export function FindBar({ content, state, choose }: FindBarProps) {
  const t = useT();
  const total = content.matches.length;
  const count = countText(content);
  // Returns a handler, so `step(1)` can be passed on directly.
  const step = (by: number) => () => {
    // Wraps at both ends: from match 0 of 5, a step of -1 gives (0 - 1 + 5) % 5 = 4. Without the
    // added total the remainder would be -1. The check for 0 is needed although the arrows are
    // disabled then, because submitting the field also gets here and a remainder by 0 is NaN.
    if (total > 0) choose({ match: (state.match + by + total) % total });
  };
  return (
    <View style={styles.row}>
      <FindField
        value={state.query}
        onChangeText={(query) => choose({ query })}
        onSubmitEditing={step(1)}
        blurOnSubmit={false}
        placeholder={t('shared.preview.search')}
        aria-label={t('shared.preview.search')}
        counter={count}
      />
      {content.load.status === 'ready' && isLineView(state.view) && (
        <>
          <IconButton
            icon="chevronUp"
            label={t('shared.preview.previous')}
            disabled={total === 0}
            onPress={step(-1)}
          />
          <IconButton
            icon="chevronDown"
            label={t('shared.preview.next')}
            disabled={total === 0}
            onPress={step(1)}
          />
        </>
      )}
      <IconButton
        icon="close"
        label={t('shared.preview.closeSearch')}
        onPress={() => choose({ isSearching: false })}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space.md,
    paddingRight: space.xs,
    paddingVertical: space.xs,
  },
});
