/** The footnotes or comments at the end of a document or sheet. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { DocNote } from '#/preview/readers/word/blocks';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

interface NoteListProps {
  notes: readonly DocNote[];
  isComments?: boolean;
  locked: boolean;
}

export function NoteList({ notes, isComments, locked }: NoteListProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={[styles.section, { borderTopColor: c.divider }]}>
      <AppText heading={2} size="small" weight="700" tone="fg-2">
        {t(isComments ? 'shared.preview.comments' : 'shared.preview.footnotes')}
      </AppText>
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

const styles = StyleSheet.create({
  section: { gap: space.xs, marginTop: space.lg, paddingTop: space.md, borderTopWidth: 1 },
  note: { flexDirection: 'row', gap: space.sm },
  mark: { minWidth: space.lg, maxWidth: '40%' },
  text: { flex: 1 },
});
