/** A task in the list, and the head of a section. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { dueLabel } from '#/spaces/core/notes/dueDates';
import type { TaskSection } from '#/spaces/core/notes/taskQueries';
import type { Note, Task } from '#/spaces/core/types';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { LabelBadges } from '#/spaces/notes/ItemLabels';
import { noteTitle } from '#/spaces/notes/noteLook';
import { struckThrough, TickBox } from '#/spaces/notes/TickBox';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { aboveList } from '#/ui/frame/listLayout';
import { GUTTER, radius, space, TOUCH } from '#/ui/theme/tokens';

export interface SectionHeadProps {
  section: TaskSection;
  /**
   * The number of tasks that belong to the section, which stays the same when the section is
   * folded and its rows are left out.
   */
  count: number;
  /** Only the section of done tasks folds. */
  isOpen: boolean;
  onToggle(): void;
}

export const SectionHead = memo(function SectionHead(props: SectionHeadProps) {
  const { section, count, isOpen, onToggle } = props;
  // One string serves as the visible text and as the accessible name of the button, so the two
  // can't drift apart.
  const label = `${useT()(`mob.space.section.${section}`)} (${formatNumber(count)})`;
  // The folding head is a button with an expanded state; the other heads are marked as level 2
  // headings instead.
  const folds = section === 'done';
  const text = (
    <AppText
      heading={folds ? undefined : 2}
      size="meta"
      weight="600"
      tone={section === 'overdue' ? 'danger' : 'fg-3'}
      style={styles.capitals}
    >
      {label}
    </AppText>
  );
  // For these sections isOpen and onToggle have no effect.
  if (!folds) return <View style={styles.head}>{text}</View>;
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-expanded={isOpen}
      onPress={onToggle}
      style={styles.head}
    >
      {text}
      <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
    </Tap>
  );
});

export interface TaskRowProps {
  task: Task;
  /**
   * Can't be worked out from the task: one that was just ticked has done set but still sits in its
   * earlier section. An overdue task thus keeps its red date until the chance to undo ends.
   */
  section: TaskSection;
  /**
   * Without it the row has no button to open a note, even if the task still carries a noteId.
   */
  note?: Note;
  meId: UserId;
  /**
   * A plain string, so the shallow comparison of memo sees a change only when the day changes.
   */
  today: string;
  canWrite: boolean;
  /**
   * Shows the notice with the undo action under the row.
   */
  canUndo: boolean;
  /** The row skips rendering only while these stay the same functions. */
  onToggle(task: Task): void;
  onOpen(task: Task): void;
  onOpenNote(noteId: string): void;
}

/**
 * memo compares the props one by one, so a new task object or a new callback is enough to render
 * the row again.
 */
export const TaskRow = memo(function TaskRow(props: TaskRowProps) {
  const { task, section, note, meId, today, canWrite, canUndo, onOpen, onOpenNote } = props;
  // The tick box and the undo action share this one function. Undo needs no code of its own,
  // because toggling a task that is done opens it again.
  const onToggle = () => props.onToggle(task);
  // A task may come without labels; the default keeps the spread in the accessible name from
  // failing.
  const { title, done, labels = [], assignee } = task;
  const t = useT();
  const host = useSpaceHost();
  // Stays empty for a task without a date, so the line below the title and the accessible name
  // leave it out.
  const due = task.due && dueLabel(task.due, task.dueTime, today);
  // The user's own tasks say so instead of giving a name. For somebody else the name comes from
  // the host; without a host it is undefined and nothing is shown. With neither a date nor a name,
  // the whole line under the title is dropped.
  const who = assignee && (assignee === meId ? t('mob.space.task.toMe') : host?.nameOf(assignee));
  return (
    <>
      <View style={styles.row}>
        <TickBox label={title} checked={done} disabled={!canWrite} onPress={onToggle} />
        <Tap
          role="button"
          aria-label={[title, ...labels, due, who].filter(Boolean).join(', ')}
          accessibilityHint={t('mob.space.task.open')}
          onPress={() => onOpen(task)}
          style={styles.main}
        >
          <AppText size="input" tone={done ? 'fg-3' : 'fg'} style={done && struckThrough}>
            {title}
          </AppText>
          <LabelBadges labels={labels} />
          {!!(due || who) && (
            <Muted cap="ui">
              {due && section === 'overdue' ? (
                <Muted cap="ui" tone="danger" weight="600">
                  {due}
                </Muted>
              ) : (
                due
              )}
              {!!due && !!who && '  ·  '}
              {who}
            </Muted>
          )}
        </Tap>
        {note && (
          <IconButton
            icon="notebook"
            size={20}
            label={t('mob.space.task.openNote', { title: noteTitle(note) })}
            onPress={() => onOpenNote(note.id)}
          />
        )}
      </View>
      {canUndo && (
        <Notice
          tone="neutral"
          action={{ label: t('shared.ui.undo'), onPress: onToggle }}
          style={aboveList}
        >
          {t('mob.space.task.movedToDone')}
        </Notice>
      )}
    </>
  );
});

/**
 * The minimum height of TOUCH in head and main keeps short rows large enough to press, while
 * longer titles can still grow.
 */
const styles = StyleSheet.create({
  head: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: GUTTER,
  },
  capitals: { textTransform: 'uppercase', letterSpacing: 0.4 },
  row: { flexDirection: 'row', alignItems: 'flex-start', paddingHorizontal: space.xs },
  main: {
    flex: 1,
    minHeight: TOUCH,
    gap: space.xs,
    paddingHorizontal: space.xs,
    paddingVertical: space.sm + space.xxs,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
});
