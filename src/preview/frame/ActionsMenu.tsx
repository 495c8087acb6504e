/** The menu that drops from the preview's header. */
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { ListRow } from '#/ui/layout/ListRow';
import { RowInset } from '#/ui/layout/rowInset';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import type { PreviewAction } from './previewActions';

/**
 * Covers its parent with a layer that has a close button over its whole area and the list of
 * actions at the top right. A press beside the list reaches the button and closes the menu. A
 * press on a row closes the menu and then runs the action. The caller decides whether the menu is
 * mounted, as no open state is kept here.
 */
interface ActionsMenuProps {
  /**
   * Labels serve as React keys, so no two actions may share one.
   */
  actions: readonly PreviewAction[];
  top: number;
  right: number;
  bottom: number;
  onClose(): void;
}

export function ActionsMenu({ actions, top, right, bottom, onClose }: ActionsMenuProps) {
  const t = useT();
  const { c } = useTheme();
  // These sides override the padding of `layer`, which then counts only on the left. `top` is
  // taken as it is, while the right and bottom get a small gap on top of what is passed.
  const place = {
    paddingTop: top,
    paddingRight: right + space.sm,
    paddingBottom: bottom + space.sm,
  };
  // The close button comes before the list so that the list lies above it and gets its own
  // presses.
  return (
    <View style={[styles.layer, place]}>
      <Pressable
        role="button"
        aria-label={t('mob.image.close')}
        tabIndex={-1}
        style={StyleSheet.absoluteFill}
        onPress={onClose}
      />
      <ScrollView
        style={[styles.menu, { backgroundColor: c['surface-2'], borderColor: c['line-strong'] }]}
      >
        <RowInset value={GUTTER}>
          {actions.map(({ label, icon, on, onPress }) => (
            <ListRow
              key={label}
              title={label}
              icon={icon}
              checked={on}
              tone={on ? 'accent' : undefined}
              chevron={false}
              onPress={() => {
                // Closing comes first, so whatever the action changes is applied after the menu's
                // own change.
                onClose();
                onPress();
              }}
            />
          ))}
        </RowInset>
      </ScrollView>
    </View>
  );
}

/**
 * Without `flexGrow: 0` the scroll view would fill the layer's height even with few rows.
 */
const styles = StyleSheet.create({
  layer: { position: 'absolute', inset: 0, alignItems: 'flex-end', padding: space.sm },
  menu: { flexGrow: 0, width: 280, maxWidth: '100%', borderWidth: 1, borderRadius: radius.lg },
});
