/** The entries of a ZIP archive, in the order of its directory. */
import { FlatList, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { cleanFileName } from '#/model/text/cleanText';
import { sizeText } from '#/preview/readers/sizeText';
import type { ZipEntry } from '#/preview/readers/zip/zipList';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Badge } from '#/ui/feedback/Badge';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';

/** Enough for any real path in large text. A hostile archive can hold names of 64 KB. */
const NAME_LINES = 20;

/**
 * The rows go through a `FlatList`, so a long archive doesn't mount all of them at once; the first
 * batch has 25. Entries are neither sorted nor grouped here, and `bottom` is kept free below the
 * last row.
 */
export const ZipView = ({ entries, bottom }: { entries: ZipEntry[]; bottom: number }) => (
  <FlatList
    tabIndex={0}
    data={entries}
    initialNumToRender={25}
    keyboardShouldPersistTaps="handled"
    contentContainerStyle={{ paddingBottom: bottom }}
    renderItem={({ item }) => <EntryRow entry={item} />}
  />
);

/**
 * The name goes through `cleanFileName` before it is shown, and is cut after `NAME_LINES` lines. A
 * folder gets an accent icon and a bold name but no size. The lock badge is independent of that,
 * so a locked file shows both badge and size. `accessible` on the row makes a screen reader treat
 * it as one element.
 */
function EntryRow({ entry: { name, folder, locked, size } }: { entry: ZipEntry }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View accessible style={[styles.row, { borderBottomColor: c.divider }]}>
      <Icon name={folder ? 'folder' : 'file'} size={18} color={c[folder ? 'accent' : 'fg-3']} />
      <AppText weight={folder ? '700' : '400'} numberOfLines={NAME_LINES} style={styles.name}>
        {cleanFileName(name)}
      </AppText>
      {locked && <Badge label={t('shared.preview.zipLocked')} />}
      {!folder && (
        <AppText size="meta" tone="fg-2" cap="chrome" style={styles.size}>
          {sizeText(size)}
        </AppText>
      )}
    </View>
  );
}

/**
 * The name takes the free width and the size refuses to shrink, so a long name wraps instead of
 * squeezing the size.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: GUTTER,
    paddingVertical: space.md,
    borderBottomWidth: 1,
  },
  name: { flex: 1 },
  size: { flexShrink: 0 },
});
