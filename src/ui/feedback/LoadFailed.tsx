/**
 * Shown in place of something that could not be loaded, with a retry button. It also retries by
 * itself when the connection is back.
 */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { space } from '#/ui/theme/tokens';

export interface LoadFailedProps {
  /** Replaces the general text, for example with the reason. */
  text?: string;
  onRetry(): void;
}

export function LoadFailed({ text, onRetry }: LoadFailedProps) {
  const t = useT();
  useRetryOnResume(onRetry);
  return (
    <View aria-live="polite" style={styles.block}>
      <AppText cap="none" tone="fg-3" style={styles.text}>
        {text ?? t('mob.common.loadFailed')}
      </AppText>
      <TextButton label={t('mob.common.retry')} onPress={() => onRetry()} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', justifyContent: 'center', padding: space.xl, gap: space.xs },
  text: { textAlign: 'center' },
});
