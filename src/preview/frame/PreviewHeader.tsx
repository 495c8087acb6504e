/** The preview's title bar: the file's name and extent, and its buttons. */
import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import { type Choose, isDrawingView } from '#/preview/previewState';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { GUTTER, space } from '#/ui/theme/tokens';

interface PreviewHeaderProps {
  content: PreviewContent;
  /** The subtitle of a file that has nothing to count. */
  size?: string;
  hasMenu: boolean;
  choose: Choose;
  onClose(): void;
}

/**
 * Rows are counted first, whatever the load status. A table without any rows falls through to the
 * status checks, and a plain text ends as undefined.
 */
function extentOf({ load, table, listed, entries }: PreviewContent): string | undefined {
  if (table?.rows.length) {
    // Counts what is listed, so the number follows a search, and a row counts only if some cell in
    // it holds something.
    return t('shared.preview.rows', { count: listed.filter((row) => row.some(Boolean)).length });
  }
  if (load.status === 'zip') return t('shared.preview.items', { count: entries.length });
  return load.status === 'pdf' ? t('shared.preview.pages', { count: load.pdf.pages }) : undefined;
}

export function PreviewHeader({ content, size, hasMenu, choose, onClose }: PreviewHeaderProps) {
  const t = useT();
  const { status } = content.load;
  // An archive can be searched as soon as it is loaded, other content only when it is ready and
  // its view isn't a drawing. A PDF therefore gets no search button, nor does a load that is still
  // running or has failed.
  const canSearch = status === 'zip' || (status === 'ready' && !isDrawingView(content.state.view));
  // `extentOf` uses the module's `t`, not the one from the hook above. The `??` falls back to the
  // size only when there is no extent at all, so a count of 0 is still shown as a count.
  const subtitle = extentOf(content) ?? size;
  return (
    <View style={styles.row}>
      <View style={styles.titles}>
        <AppText heading={1} size="lead" weight="600" numberOfLines={1} ellipsizeMode="middle">
          {content.name}
        </AppText>
        {!!subtitle && (
          <AppText size="meta" tone="fg-2" numberOfLines={1}>
            {subtitle}
          </AppText>
        )}
      </View>
      {canSearch && (
        <IconButton
          icon="search"
          label={t('shared.preview.search')}
          onPress={() => choose({ isSearching: true })}
        />
      )}
      {hasMenu && (
        <IconButton
          icon="moreVertical"
          label={t('shared.msg.more')}
          expanded={content.state.isMenuOpen}
          onPress={() => choose({ isMenuOpen: true })}
        />
      )}
      <IconButton icon="close" label={t('mob.image.close')} onPress={onClose} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: GUTTER,
    paddingRight: space.xs,
  },
  titles: { flex: 1, paddingVertical: space.xs },
});
