/** What the preview shows while it has no content, or when there is none to show. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Spinner } from '#/ui/controls/Spinner';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { space } from '#/ui/theme/tokens';

/**
 * Fills the space it is given and centres the spinner in it. The polite live region lets a screen
 * reader announce the text without interrupting what it is saying.
 */
export function Opening() {
  const t = useT();
  return (
    <View style={styles.centre}>
      <Spinner size={28} />
      <AppText tone="fg-2" aria-live="polite">
        {t('shared.preview.loading')}
      </AppText>
    </View>
  );
}

interface NotShownProps {
  reasonKey: TextKey;
  onRetry?(): void;
  onOpen?(): void;
}

/**
 * Takes a text key, not a finished text, and translates it here. Each button depends on its
 * handler: without `onRetry` there is no retry, and without `onOpen` no way to open the file
 * elsewhere.
 */
export function NotShown({ reasonKey, onRetry, onOpen }: NotShownProps) {
  const t = useT();
  return (
    <EmptyState
      icon="fileText"
      hint={t(reasonKey)}
      action={onRetry && { label: t('shared.ui.retry'), onPress: onRetry }}
    >
      {onOpen && <Button variant="secondary" label={t('shared.preview.other')} onPress={onOpen} />}
    </EmptyState>
  );
}

const styles = StyleSheet.create({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.md },
});
