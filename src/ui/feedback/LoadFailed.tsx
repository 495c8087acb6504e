/** Shown in place of something that could not be loaded, with a retry button. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { space } from '#/ui/theme/tokens';

export function LoadFailed({ onRetry }: { onRetry(): void }) {
  const t = useT();
  return (
    <View aria-live="polite" style={styles.block}>
      <AppText cap="none" tone="fg-3" style={styles.text}>
        {t('mob.common.loadFailed')}
      </AppText>
      <TextButton label={t('mob.common.retry')} onPress={() => onRetry()} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', justifyContent: 'center', padding: space.xl, gap: space.xs },
  text: { textAlign: 'center' },
});
