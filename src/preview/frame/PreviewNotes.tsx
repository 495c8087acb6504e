/** The strip that says what the view leaves out or could not read. */
import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import { MAX_TABLE_COLUMNS } from '#/model/tables/tableCells';
import { isOffice } from '#/preview/load/loadPreview';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, GUTTER, space } from '#/ui/theme/tokens';

const LISTED_LINES = 10;

/**
 * Limited to the table and pretty views; in the others the broken lines go unmentioned. With 12
 * broken lines the note gives the count 12, lists the first ten numbers and ends in "…"; with
 * exactly ten there is no "…".
 */
function brokenLinesNote({ records, state: { view } }: PreviewContent): string | undefined {
  if (!records?.broken.length || (view !== 'table' && view !== 'pretty')) return undefined;
  const count = records.broken.length;
  const list = records.broken.slice(0, LISTED_LINES).join(', ') + (count > LISTED_LINES ? '…' : '');
  return t('shared.preview.badLines', { count, list });
}

/**
 * Formatting that worked without a limit gives no note. When it failed, every kind other than JSON
 * gets the XML wording, along with the line where it stopped.
 */
function formatNote({ formatted, kind }: PreviewContent): string | undefined {
  if (formatted.ok) return formatted.limited && t('shared.preview.prettyLimited');
  const key = kind === 'json' ? 'shared.preview.badJson' : 'shared.preview.badXml';
  return t(key, { line: formatted.line });
}

/**
 * Three flags can report a cut: the file's, the table's and the zip listing's. The office wording
 * is chosen before the others, and for the rest a truncated file takes precedence over cut
 * entries, so at most one cut note appears.
 */
function cutNote({ load, file, table, kind }: PreviewContent): string | undefined {
  const isCut = file.truncated || table?.cut || (load.status === 'zip' && load.list.cut);
  if (!isCut) return undefined;
  if (isOffice(kind)) return t('shared.preview.officeCut');
  return t(file.truncated ? 'shared.preview.truncated' : 'shared.preview.entriesCut');
}

/**
 * Without a table each of the four entries is undefined, and the caller filters them out. The lost
 * charts and pictures are joined into one note instead of getting one each.
 */
function tableNotes({ table }: PreviewContent): (string | undefined)[] {
  const lost = table?.lost?.map((kind) =>
    t(kind === 'chart' ? 'shared.preview.missingChart' : 'shared.preview.missingPicture'),
  );
  return [
    table?.clipped && t('shared.preview.cellCut'),
    table?.narrow && t('shared.preview.narrow', { count: MAX_TABLE_COLUMNS }),
    table?.partial && t('shared.preview.partial'),
    lost?.length ? t('shared.preview.missing', { list: lost.join(', ') }) : undefined,
  ];
}

export function PreviewNotes({ content }: { content: PreviewContent }) {
  useT();
  const { c } = useTheme();
  // The order here is the order on screen. `flatMap` lets a function return either a single note
  // or a list, and the filter then drops whatever doesn't apply.
  const notes = [brokenLinesNote, formatNote, cutNote, tableNotes]
    .flatMap((noteOf) => noteOf(content))
    .filter(Boolean);
  // Returning null keeps an empty tinted strip off the screen. Below, a note's text is also its
  // React key, so two notes must not read the same.
  if (notes.length === 0) return null;
  return (
    <View style={[styles.strip, { backgroundColor: alpha(c.warn, 0.12) }]}>
      {notes.map((note) => (
        <AppText key={note} size="meta" tone="warn-fg">
          {note}
        </AppText>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { gap: space.xxs, paddingHorizontal: GUTTER, paddingVertical: space.sm },
});
