/** Shown while modules or webhook settings are being read. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { Spinner } from '#/ui/controls/Spinner';
import { Muted } from '#/ui/controls/texts';
import { space } from '#/ui/theme/tokens';

/**
 * The line is a polite live region, so a screen reader can announce the wait without interrupting
 * what it is saying. The text is there because a spinner alone says nothing to it.
 */
export function Loading() {
  const t = useT();
  return (
    <View aria-live="polite" style={styles.line}>
      <Spinner size={20} />
      <Muted>{t('shared.modules.loading')}</Muted>
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingVertical: space.xxl,
  },
});
