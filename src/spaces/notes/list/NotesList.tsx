/** The notes tab: search, filters by label, the archive, and the notes. */
import { useCallback, useMemo, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { labelCounts, listNotes, noteRowInfo } from '#/spaces/core/notes/noteQueries';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { Note, NotesState } from '#/spaces/core/types';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { FAB_ROOM, Fab } from '#/ui/controls/Fab';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { SearchField } from '#/ui/fields/SearchField';
import { aboveList } from '#/ui/frame/listLayout';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { useRefreshControl } from '#/ui/state/useRefreshControl';
import { useStableRows } from '#/ui/state/useStable';
import { GUTTER, space as spacing } from '#/ui/theme/tokens';
import { NoteRow } from './NoteRow';

export interface NotesListProps {
  space: SpaceHandle<NotesState>;
  /** Must stay the same function, or every row renders again. */
  onOpen(noteId: string): void;
  onNew(): void;
}

/** Holds all that its row shows of the space, so that only a changed row renders again. */
type NoteListRow = { id: string; note: Note } & ReturnType<typeof noteRowInfo>;

/**
 * Holds the search text, the chosen label and the archive switch, and derives from them and the
 * state what the chips, the list and the empty state need. They all get the same object, so they
 * can't disagree about which filter is on.
 */
function useFilter(state: NotesState) {
  const [q, setQuery] = useState('');
  // What the user tapped last, which may name a label that no longer exists. Readers use `label`
  // below instead. The choice itself isn't cleared, so it filters again if that label comes back.
  const [chosen, choose] = useState<string>();
  const [archived, setArchived] = useState(false);
  const counts = useMemo(() => labelCounts(state), [state]);
  // Counted without the search text or the label, so the number on the archive chip doesn't change
  // while the user types.
  const archivedCount = useMemo(() => listNotes(state, { archived: true }).length, [state]);
  // A label stops filtering when its last note loses it.
  const label = counts.some((count) => count.label === chosen) ? chosen : undefined;
  // The inner memo builds new row objects after every change of the state or a filter, even for
  // notes that stayed the same. That is why its result goes through useStableRows before it
  // reaches the list.
  const rows = useStableRows<NoteListRow>(
    useMemo(
      () =>
        listNotes(state, { q, label, archived }).map((note) => ({
          id: note.id,
          note,
          ...noteRowInfo(state, note),
        })),
      [state, q, label, archived],
    ),
  );
  return { q, setQuery, label, choose, archived, setArchived, counts, archivedCount, rows };
}

type Filter = ReturnType<typeof useFilter>;

export function NotesList({ space, onOpen, onNew }: NotesListProps) {
  const { state, canWrite } = space;
  const t = useT();
  const filter = useFilter(state);
  const refreshControl = useRefreshControl(space.refresh);
  // Stays the same function until `onOpen` changes. An inline function would be new at each
  // keystroke in the search field, and the list would take that as a reason to render its cells
  // again.
  const renderItem = useCallback(
    ({ item }: { item: NoteListRow }) => <NoteRow {...item} onOpen={onOpen} />,
    [onOpen],
  );
  // The new-note button needs write access and is hidden in the archive. The room below the rows
  // follows write access alone, so the padding doesn't jump when the archive is opened.
  return (
    <>
      <View style={aboveList}>
        <SearchField
          value={filter.q}
          onChange={filter.setQuery}
          placeholder={t('mob.space.note.search')}
        />
      </View>
      <FilterChips {...filter} />
      <FlatList
        {...onlyChangedRows}
        data={filter.rows}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        ListEmptyComponent={<NoNotes {...filter} canWrite={canWrite} />}
        refreshControl={refreshControl}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.rows, { paddingBottom: canWrite ? FAB_ROOM : spacing.xl }]}
      />
      {canWrite && !filter.archived && <Fab label={t('mob.space.note.new')} onPress={onNew} />}
    </>
  );
}

function FilterChips({ label, choose, archived, setArchived, counts, archivedCount: n }: Filter) {
  const t = useT();
  // The chip stays while the archive is open, even after its last note has left and `n` is 0,
  // because it is also the way back to the notes.
  const hasArchive = archived || n > 0;
  // The label chips belong to the notes view and are hidden in the archive.
  const hasLabels = !archived && counts.length > 0;
  // Without this, a space with no labels and no archived notes would still get an empty chip row.
  if (!hasArchive && !hasLabels) return null;
  return (
    <ChipRow scroll>
      {hasArchive && (
        <Chip
          icon={archived ? 'back' : 'archive'}
          label={archived ? t('mob.space.note.backToNotes') : t('mob.space.note.archive', { n })}
          on={archived}
          onPress={() => setArchived(!archived)}
        />
      )}
      {hasLabels && (
        <Chip
          role="radio"
          label={t('mob.space.note.allLabels')}
          on={!label}
          onPress={() => choose(undefined)}
        />
      )}
      {hasLabels &&
        counts.map((entry) => (
          <Chip
            key={entry.label}
            role="radio"
            label={entry.label}
            count={formatNumber(entry.count)}
            on={entry.label === label}
            onPress={() => choose(entry.label === label ? undefined : entry.label)}
          />
        ))}
    </ChipRow>
  );
}

/**
 * Picks the text for an empty list. The order matters: an active search or label comes first, so
 * searching an archive without a match says that nothing matched, not that the archive is empty.
 */
function NoNotes({ q, label, archived, canWrite }: Filter & { canWrite: boolean }) {
  const t = useT();
  // A query of spaces alone doesn't count as a search here.
  if (q.trim() || label) {
    return (
      <EmptyState
        icon="search"
        title={t('mob.space.note.noMatch')}
        hint={t('mob.space.note.noMatchHint')}
      />
    );
  }
  if (archived) {
    return (
      <EmptyState
        icon="archive"
        title={t('mob.space.note.archiveEmpty')}
        hint={t('mob.space.note.archiveEmptyHint')}
      />
    );
  }
  // Members who can't write have no button for a new note, so they get a different hint.
  const hint = t(canWrite ? 'mob.space.note.emptyHint' : 'mob.space.note.emptyReadOnly');
  return <EmptyState icon="notebook" title={t('mob.space.note.empty')} hint={hint} />;
}

/**
 * `flexGrow: 1` stretches the content to the height of the list, which gives the empty state the
 * whole area instead of only its own height.
 */
const styles = StyleSheet.create({
  rows: { flexGrow: 1, gap: spacing.sm, paddingHorizontal: GUTTER, paddingTop: spacing.xs },
});
