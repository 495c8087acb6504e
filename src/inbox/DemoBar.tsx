/** Says that nothing here is real, and leads out. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius } from '#/ui/theme/tokens';

export function DemoBar({ onExit }: { onExit(): void }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={[styles.bar, { backgroundColor: c['accent-soft'] }]}>
      <AppText size="small" cap="none" style={styles.text}>
        {t('mob.demo.bar')}
      </AppText>
      <Tap role="button" onPress={onExit} style={styles.exit}>
        <AppText size="small" weight="600" tone="accent">
          {t('mob.demo.exit')}
        </AppText>
      </Tap>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    marginHorizontal: GUTTER,
    marginBottom: 10,
    paddingLeft: 14,
    borderRadius: radius.md,
  },
  text: { flex: 1, paddingVertical: 10 },
  exit: {
    minHeight: 44,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    overflow: 'hidden',
    justifyContent: 'center',
  },
});
