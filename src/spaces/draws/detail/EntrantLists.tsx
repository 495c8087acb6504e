/** The names of an open draw, one row for each list that was added. */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { entrantsOf } from '#/spaces/core/draws/drawQueries';
import { deleteEntity } from '#/spaces/core/ops/builders';
import type { Entrant } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { IconButton } from '#/ui/controls/IconButton';
import { Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Row, Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { GUTTER, space } from '#/ui/theme/tokens';
import { ENTRANT_PAGE, entrantPage, shownAfterChange } from './entrants';
import type { DrawView } from './types';

const FOLDED_LINES = 4;
/** A row with more characters may not fit into the folded lines. */
const LONG_ROW = 140;

/**
 * Pages through the lists and not the names: one list of 300 names is a single row.
 */
function usePage(lists: readonly Entrant[]) {
  // Both numbers sit in one state, so that the page size is never paired with the count of another
  // moment.
  const [{ shown, count }, set] = useState({ shown: ENTRANT_PAGE, count: lists.length });
  // Adjusted while rendering, so no frame shows the old page size with the new lists. Storing the
  // new count ends the repetition. Only the length is compared: one list removed and one added in
  // the same update change nothing here.
  if (count !== lists.length)
    set({ shown: shownAfterChange(shown, count, lists.length), count: lists.length });
  return {
    ...entrantPage(lists, shown),
    // Keeps `count` as it is, because only a change in the number of lists may alter it.
    showMore: () => set({ shown: shown + ENTRANT_PAGE, count }),
  };
}

/**
 * The totals cover the whole draw, including lists that aren't on the page yet.
 */
export function EntrantLists({ state, draw, names, pool, isOwner, send }: DrawView) {
  const t = useT();
  const { rows, unseen, showMore } = usePage(entrantsOf(state, draw.id));
  // One switch for all rows. Its button appears only if a row on the page is long enough to be
  // cut.
  const [isUnfolded, setUnfolded] = useState(false);
  // Counts the surplus copies: A, A, B has 3 names but 2 different ones, so 1 is repeated. The
  // comparison is exact, so a different capital makes a different name.
  const repeated = names.length - new Set(names).size;
  // The pool is taken from `names`, so the difference is the number of names that can't win: 10
  // names with a pool of 8 give 2.
  const excluded = names.length - pool.length;
  return (
    <Stack gap="sm">
      <Heading size="small">{t('mob.draw.listShown', { n: names.length })}</Heading>
      {names.length === 0 && <Muted>{t('mob.draw.empty.names')}</Muted>}
      {rows.map((list) => (
        <Card key={list.id} flush>
          <Row style={styles.row}>
            <AppText numberOfLines={isUnfolded ? undefined : FOLDED_LINES} style={styles.names}>
              {list.names.map(isolate).join(', ')}
            </AppText>
            {isOwner && <RemoveButton list={list} send={send} />}
          </Row>
        </Card>
      ))}
      {unseen > 0 && (
        <Button
          variant="secondary"
          label={t('shared.draw.entrantsMore', { n: unseen })}
          onPress={showMore}
        />
      )}
      {rows.some((list) => list.names.join(', ').length > LONG_ROW) && (
        <Button
          variant="ghost"
          size="sm"
          label={t(isUnfolded ? 'mob.draw.fewerNames' : 'mob.draw.allNames')}
          onPress={() => setUnfolded(!isUnfolded)}
        />
      )}
      {repeated > 0 && <Muted>{t('mob.draw.dupes', { n: repeated })}</Muted>}
      {excluded > 0 && <Muted>{t('mob.draw.excluded', { n: excluded })}</Muted>}
    </Stack>
  );
}

/**
 * Removes a list as a whole, as it was added. The label therefore says how many names go with it.
 */
function RemoveButton({ list, send }: { list: Entrant; send: Put }) {
  const t = useT();
  const label = t('mob.draw.removeList', { n: list.names.length });
  async function remove() {
    const body = t('shared.delete.drawEntries');
    // Nothing is sent when the question is dismissed.
    if (await confirmAsk(label, body, t('shared.delete.confirm'), { destructive: true }))
      send(() => deleteEntity('entrant', list.id));
  }
  return <IconButton danger icon="trash" size={20} label={label} onPress={remove} />;
}

const styles = StyleSheet.create({
  row: { paddingLeft: GUTTER, paddingRight: space.xs },
  names: { flex: 1, marginVertical: space.md },
});
