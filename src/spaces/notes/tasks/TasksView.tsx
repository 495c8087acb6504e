/** The tasks of a space in sections by due date, with a search and a short chance to undo a tick. */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { NotesState, Task } from '#/spaces/core/types';
import { FAB_ROOM, Fab } from '#/ui/controls/Fab';
import { IconButton } from '#/ui/controls/IconButton';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { SearchField } from '#/ui/fields/SearchField';
import { aboveList } from '#/ui/frame/listLayout';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { Row } from '#/ui/layout/stacks';
import { useRefreshControl } from '#/ui/state/useRefreshControl';
import { useStableRows } from '#/ui/state/useStable';
import { space as spacing } from '#/ui/theme/tokens';
import { SectionHead, TaskRow } from './TaskRow';
import { type TaskListRow, taskRows } from './taskRows';

/**
 * How long a ticked task keeps its place and its undo notice, in milliseconds.
 */
const UNDO_MS = 4000;

/** The functions must stay the same ones, or every row renders again. */
export interface TasksViewProps {
  meId: UserId;
  space: SpaceHandle<NotesState>;
  today: string;
  onNew(): void;
  onOpen(task: Task): void;
  onToggle(task: Task): void;
  onOpenNote(noteId: string): void;
  onShare(): void;
}

/** The tasks that were ticked in the last seconds. Each has its own timer. */
function useJustTicked() {
  // The running timers by task id. This map is what counts, and justTicked is a copy of its keys
  // for rendering.
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>()).current;
  const [justTicked, setJustTicked] = useState<ReadonlySet<string>>(new Set());
  // Stops what is still running on unmount, so no timer sets state afterwards.
  useEffect(() => () => timers.forEach(clearTimeout), [timers]);
  const mark = useCallback(
    function mark(id: string, isTicked: boolean) {
      // An earlier timer has to go first, or it would cut the new chance short. With ticks at 0 ms
      // and 2000 ms, the task stays until 6000 ms and not 4000 ms. For an id without a timer this
      // does nothing.
      clearTimeout(timers.get(id));
      timers.delete(id);
      // When the time is up, the timer calls mark with false, which takes the same path as
      // unticking: the id leaves the map and the set.
      if (isTicked)
        timers.set(
          id,
          setTimeout(() => mark(id, false), UNDO_MS),
        );
      // Has to be a new set, since React and the memo of the rows compare by identity and would
      // miss a change inside the old one.
      setJustTicked(new Set(timers.keys()));
    },
    [timers],
  );
  return { justTicked, mark };
}

export function TasksView({
  meId,
  space,
  today,
  onNew,
  onOpen,
  onToggle,
  onOpenNote,
  onShare,
}: TasksViewProps) {
  const { state, canWrite } = space;
  const t = useT();
  const [search, setSearch] = useState('');
  // Counts only without a search: while there is one, taskRows shows the matching done tasks even
  // if the section is folded.
  const [isDoneOpen, setDoneOpen] = useState(false);
  const { justTicked, mark } = useJustTicked();
  const refreshControl = useRefreshControl(space.refresh);
  // today is among the dependencies, so the first render after midnight sorts the tasks into
  // sections again, although the state is the same.
  const rows = useStableRows(
    useMemo(
      () => taskRows(state, { search, today, isDoneOpen, justTicked }),
      [state, search, today, isDoneOpen, justTicked],
    ),
  );
  const tick = useCallback(
    (task: Task) => {
      // Here task.done is still the value before the press. Ticking an open task passes true and
      // starts the time to undo; unticking or undoing passes false and ends it at once.
      mark(task.id, !task.done);
      onToggle(task);
    },
    [mark, onToggle],
  );
  // Uses the updater form and so needs no dependencies; folding doesn't change the function that
  // the rows get.
  const fold = useCallback(() => setDoneOpen((isOpen) => !isOpen), []);
  // Only section heads have a count, and that tells the two kinds of row apart. A field of that
  // name on task rows would render them as heads. Both kinds take onToggle, but it folds for a
  // head and ticks for a task.
  const renderItem = useCallback(
    ({ item }: { item: TaskListRow }) =>
      'count' in item ? (
        <SectionHead {...item} onToggle={fold} />
      ) : (
        <TaskRow {...item} {...{ meId, today, canWrite, onOpen, onOpenNote }} onToggle={tick} />
      ),
    [meId, today, canWrite, onOpen, onOpenNote, tick, fold],
  );

  return (
    <>
      <Row gap="xs" style={aboveList}>
        <View style={styles.search}>
          <SearchField
            value={search}
            onChange={setSearch}
            placeholder={t('mob.space.task.search')}
          />
        </View>
        {state.tasks.size > 0 && (
          <IconButton icon="share" label={t('mob.space.share.tasks')} onPress={onShare} />
        )}
      </Row>
      <FlatList
        {...onlyChangedRows}
        data={rows}
        renderItem={renderItem}
        ListEmptyComponent={<NoTasks isSearch={search.trim() !== ''} canWrite={canWrite} />}
        refreshControl={refreshControl}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.rows, { paddingBottom: canWrite ? FAB_ROOM : spacing.xl }]}
      />
      {canWrite && <Fab label={t('mob.space.task.new')} onPress={onNew} />}
    </>
  );
}

function NoTasks({ isSearch, canWrite }: { isSearch: boolean; canWrite: boolean }) {
  const t = useT();
  // Is asked first, because a search without matches says nothing about whether the space has
  // tasks. A search of spaces alone doesn't count as one.
  if (isSearch) {
    return (
      <EmptyState
        icon="search"
        title={t('mob.space.task.noMatch')}
        hint={t('mob.space.note.noMatchHint')}
      />
    );
  }
  // Those who can't write get another hint, as they have no button for a new task.
  const hint = t(canWrite ? 'mob.space.task.emptyHint' : 'mob.space.task.emptyReadOnly');
  return <EmptyState icon="checklist" title={t('mob.space.task.empty')} hint={hint} />;
}

/**
 * flexGrow lets short content fill the height of the list, which gives the empty state the whole
 * area.
 */
const styles = StyleSheet.create({ search: { flex: 1 }, rows: { flexGrow: 1 } });
