/** Shows a bar above every screen during server maintenance. The screens stay usable. */

import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { PaneInsets } from '#/app/panes/PaneInsets';
import { useT } from '#/i18n/t';
import { checkMaintenance, getMaintenance } from '#/net/notices/maintenance';
import { useMaintenance } from '#/net/notices/useMaintenance';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { TextButton } from '#/ui/controls/TextButton';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { toast } from '#/ui/overlays/toast';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, GUTTER, space } from '#/ui/theme/tokens';

/**
 * `PaneInsets` leaves out the top inset just while the bar is shown, because the bar then pads for
 * that inset itself. With `on` false the bar's slot holds `false`, so `PaneInsets` keeps its place
 * in the tree and React doesn't remount it when maintenance starts or ends.
 */
export function MaintenanceFrame({ children }: { children: ReactNode }) {
  const { on, notice } = useMaintenance();
  return (
    <View style={styles.frame}>
      {on && <Banner notice={notice} />}
      <PaneInsets without="top" when={on}>
        {children}
      </PaneInsets>
    </View>
  );
}

/**
 * An empty `notice` falls back to the translated text. With large text the button moves from
 * beside the texts to below them, inside their column, so that it takes no width from them.
 */
function Banner({ notice }: { notice: string }) {
  const t = useT();
  const { c } = useTheme();
  const isLarge = useIsTextLarge();
  const { top, left, right } = useSafeAreaInsets();
  // Two layers are needed: the warning colour has an alpha of only 0.15, so the outer view puts
  // the surface colour under it.
  return (
    <View style={{ backgroundColor: c.surface }}>
      <View
        style={[
          styles.banner,
          {
            backgroundColor: alpha(c.warn, 0.15),
            paddingTop: top + space.sm,
            paddingLeft: left + GUTTER,
            paddingRight: right + space.xs,
          },
        ]}
      >
        <Icon name="wrench" color={c['warn-fg']} />
        <View aria-live="polite" style={styles.texts}>
          <CappedScroll contentContainerStyle={styles.lines}>
            <AppText size="ui" weight="600">
              {t('shared.maintenance.title')}
            </AppText>
            <AppText size="small" tone="fg-2">
              {notice || t('shared.maintenance.body')}
            </AppText>
          </CappedScroll>
          {isLarge && (
            <View style={styles.below}>
              <CheckButton />
            </View>
          )}
        </View>
        {!isLarge && <CheckButton />}
      </View>
    </View>
  );
}

function CheckButton() {
  const t = useT();
  const [isChecking, setChecking] = useState(false);
  async function check() {
    setChecking(true);
    await checkMaintenance();
    setChecking(false);
    // Read anew after the wait, because a value taken at render would be from before the check.
    // When maintenance has ended no toast is needed, since the bar is shown only while `on` is
    // true.
    if (getMaintenance().on) toast(t('mob.maintenance.stillOn'));
  }
  return (
    <TextButton
      size="small"
      tone="warn-fg"
      label={t('shared.maintenance.check')}
      busy={isChecking}
      onPress={check}
    />
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1 },
  banner: { flexDirection: 'row', alignItems: 'center', gap: space.md, paddingBottom: space.sm },
  below: { alignSelf: 'flex-end' },
  texts: { flex: 1 },
  lines: { gap: space.xxs },
});
