/** The footnotes or comments at the end of a document or sheet. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { DocNote } from '#/preview/readers/word/blocks';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

/**
 * Draws notes as rows with the mark on the left and the text beside it. A long section can arrive
 * as several lists: `docItems` cuts it by weight and sets `isContinued` on the later pieces. Only
 * a list without that flag gets the divider, the larger gap above and the title, so the pieces
 * read as one section.
 */
interface NoteListProps {
  notes: readonly DocNote[];
  /**
   * Changes only the wording of the title, so it has no effect on a continued list.
   */
  isComments?: boolean;
  /** These notes follow others of the same list, so they get no title. */
  isContinued?: boolean;
  locked: boolean;
}

export function NoteList({ notes, isComments, isContinued, locked }: NoteListProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={[styles.notes, !isContinued && [styles.section, { borderTopColor: c.divider }]]}>
      {!isContinued && (
        <AppText heading={2} size="small" weight="700" tone="fg-2">
          {t(isComments ? 'shared.preview.comments' : 'shared.preview.footnotes')}
        </AppText>
      )}
      {notes.map(({ mark, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: marks can repeat
        <View key={index} style={styles.note}>
          <AppText size="small" tone="fg-3" cap="none" selectable={!locked} style={styles.mark}>
            {mark}
          </AppText>
          <AppText size="small" cap="none" selectable={!locked} style={styles.text}>
            {text}
          </AppText>
        </View>
      ))}
    </View>
  );
}

/**
 * `section` must come after `notes` in the style array for its larger top padding to win. The
 * minimum width of `mark` lines up the texts behind short marks, and the maximum keeps a long mark
 * from squeezing out its text.
 */
const styles = StyleSheet.create({
  notes: { gap: space.xs, paddingTop: space.xs },
  section: { marginTop: space.lg, paddingTop: space.md, borderTopWidth: 1 },
  note: { flexDirection: 'row', gap: space.sm },
  mark: { minWidth: space.lg, maxWidth: '40%' },
  text: { flex: 1 },
});
