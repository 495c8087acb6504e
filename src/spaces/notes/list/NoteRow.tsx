/** A note in the list: title, progress, first line and labels. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { noteRowInfo } from '#/spaces/core/notes/noteQueries';
import type { Note } from '#/spaces/core/types';
import { LabelBadges } from '#/spaces/notes/ItemLabels';
import { noteDot, noteTitle } from '#/spaces/notes/noteLook';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { GUTTER, radius, space } from '#/ui/theme/tokens';

/**
 * Labels beyond this number collapse into one extra badge: four labels show three and "+1", five
 * show three and "+2".
 */
const SHOWN_LABELS = 3;

export interface NoteRowProps extends ReturnType<typeof noteRowInfo> {
  note: Note;
  /** The row skips rendering only while this stays the same function. */
  onOpen(noteId: string): void;
}

/**
 * memo compares the props one by one, so a row is skipped only while `note` is the same object and
 * the other values are equal.
 */
export const NoteRow = memo(function NoteRow(props: NoteRowProps) {
  const { note, line, progress, done, total, onOpen } = props;
  const t = useT();
  const { labels, pinned } = note;
  const title = noteTitle(note);
  // Undefined when the note has no colour or a key that NOTE_COLORS lacks, and the row then draws
  // no dot.
  const dot = noteDot(note.color);
  // Zero or negative for up to three labels, which are then passed on uncut.
  const more = labels.length - SHOWN_LABELS;
  // Names every label, also those that the row hides behind "+2". Parts that don't apply are falsy
  // and are filtered out before joining, so no empty pieces are read between the commas.
  const spoken = [
    title,
    line,
    progress && t('mob.space.note.progress', { done, total }),
    pinned && t('mob.space.note.pinned'),
    ...labels,
  ];
  return (
    <Card flush>
      <Tap
        role="button"
        aria-label={spoken.filter(Boolean).join(', ')}
        onPress={() => onOpen(note.id)}
        style={styles.row}
      >
        <Row>
          {!!dot && <View style={[styles.dot, { backgroundColor: dot }]} />}
          <AppText size="input" weight="600" numberOfLines={1} style={styles.title}>
            {title}
          </AppText>
          {!!progress && <Muted cap="ui">{progress}</Muted>}
          {pinned && <Icon name="pin" size={16} />}
        </Row>
        {!!line && (
          <AppText tone="fg-2" numberOfLines={1}>
            {line}
          </AppText>
        )}
        <LabelBadges labels={more > 0 ? [...labels.slice(0, SHOWN_LABELS), `+${more}`] : labels} />
      </Tap>
    </Card>
  );
});

/**
 * The title's `flex: 1` takes up the free width, which keeps the progress and the pin at the end
 * of the row.
 */
const styles = StyleSheet.create({
  row: { gap: space.xs, paddingHorizontal: GUTTER, paddingVertical: space.md },
  dot: { width: 10, height: 10, borderRadius: radius.pill },
  title: { flex: 1 },
});
