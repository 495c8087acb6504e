/** The body of a notes space: a tab for notes and one for tasks, or the editor of the open note. */
import { useCallback, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { listTasks } from '#/spaces/core/notes/taskQueries';
import { newEntityId } from '#/spaces/core/ops/opFormat';
import { ShareSnapshotSheet } from '#/spaces/kit/ShareSnapshotSheet';
import { SpaceLoading } from '#/spaces/kit/SpaceLoading';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { Segmented } from '#/ui/choices/Segmented';
import { GUTTER, space as spacing } from '#/ui/theme/tokens';
import { NoteEditor } from './editor/NoteEditor';
import { NotesList } from './list/NotesList';
import { useSpaceReminders } from './reminders/useSpaceReminders';
import { TasksTab } from './tasks/TasksTab';

export function NotesSpace({ chat, meId, space }: SpaceBodyProps<'notes'>) {
  const t = useT();
  const [tab, setTab] = useState<'notes' | 'tasks'>('notes');
  // Undefined while no note is open. The id is also the editor's key, so another note gets a fresh
  // editor instead of the state of the last one.
  const [noteId, setNoteId] = useState<string>();
  // Compared with undefined below, not tested for truth, so an empty text still opens the sheet.
  const [shareText, setShareText] = useState<string>();
  // Counts open tasks only, for the label of the tasks tab; at zero the label without a number is
  // used.
  const n = useMemo(() => listTasks(space.state, { showDone: false }).length, [space.state]);
  // Called here and not in a tab, so it keeps running whichever tab is shown and while a note is
  // open.
  useSpaceReminders(chat.id, meId, space);
  // Also switches the tab, so closing a note that was opened from a task leads to the list of
  // notes. The empty dependency list keeps the callback the same between renders.
  const openNote = useCallback((id: string) => {
    setTab('notes');
    setNoteId(id);
  }, []);
  // Has to stay below the hooks: React needs the same hooks in every render, whether or not the
  // space is ready.
  if (!space.ready) return <SpaceLoading space={space} />;

  // The editor and the tasks tab both share through this one setter, so the sheet is mounted once,
  // beside them, and stays open if the view behind it changes.
  const shared = { meId, space, onShare: setShareText };
  return (
    <>
      {noteId ? (
        <NoteEditor key={noteId} {...shared} noteId={noteId} onClose={() => setNoteId(undefined)} />
      ) : (
        <View style={styles.column}>
          <View style={styles.tabs}>
            <Segmented<typeof tab>
              tabs
              value={tab}
              onChange={setTab}
              options={[
                { value: 'notes', label: t('mob.space.part.notes') },
                {
                  value: 'tasks',
                  label: t(n > 0 ? 'mob.space.part.tasksOpen' : 'mob.space.part.tasks', { n }),
                },
              ]}
            />
          </View>
          {tab === 'notes' ? (
            // A new note is only an id until its first edit is sent.
            <NotesList space={space} onOpen={openNote} onNew={() => openNote(newEntityId())} />
          ) : (
            <TasksTab {...shared} spaceName={chat.name} onOpenNote={openNote} />
          )}
        </View>
      )}
      {shareText !== undefined && (
        <ShareSnapshotSheet text={shareText} onClose={() => setShareText(undefined)} />
      )}
    </>
  );
}

/**
 * The column fills a narrow screen and stops at 720 on a wide one, where it is centred.
 */
const styles = StyleSheet.create({
  column: { flex: 1, width: '100%', maxWidth: 720, alignSelf: 'center' },
  tabs: { paddingHorizontal: GUTTER, paddingTop: spacing.md, paddingBottom: spacing.sm },
});
