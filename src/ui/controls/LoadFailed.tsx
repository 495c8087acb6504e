/** Stands where something could not be loaded, with the way to try again. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { radius } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Tap } from './Tap';

/**
 * Keeps no state: the parent has to replace this block once a retry starts or succeeds. onRetry is
 * passed on as the press handler itself, so it is called with the press event; a callback with an
 * optional first parameter would receive that event.
 */
export function LoadFailed({ onRetry }: { onRetry(): void }) {
  const t = useT();
  return (
    <View aria-live="polite" style={styles.block}>
      <AppText cap="none" tone="fg-3" style={styles.text}>
        {t('mob.common.loadFailed')}
      </AppText>
      <Tap role="button" onPress={onRetry} style={styles.retry}>
        <AppText size="bodyLg" weight="600" tone="accent">
          {t('mob.common.retry')}
        </AppText>
      </Tap>
    </View>
  );
}

/**
 * The retry text is small, so minHeight and the padding give it a larger area to press.
 */
const styles = StyleSheet.create({
  block: { alignItems: 'center', justifyContent: 'center', padding: 24, gap: 4 },
  text: { textAlign: 'center' },
  retry: {
    minHeight: 44,
    paddingHorizontal: 18,
    borderRadius: radius.md,
    overflow: 'hidden',
    justifyContent: 'center',
  },
});
