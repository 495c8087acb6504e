/** What a body shows until its space is `ready`: a spinner, or a retry when there is no connection. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { Spinner } from '#/ui/controls/Spinner';
import { Muted } from '#/ui/controls/texts';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { space as spacing } from '#/ui/theme/tokens';

interface SpaceLoadingProps {
  space: Pick<SpaceHandle, 'offline' | 'retry' | 'percentRead'>;
  /** Names the spinner for screen readers. */
  label?: string;
}

export function SpaceLoading({ space, label }: SpaceLoadingProps) {
  const t = useT();
  const { offline, retry, percentRead: percent } = space;
  return (
    <View style={styles.centred}>
      {offline ? (
        <LoadFailed onRetry={retry} />
      ) : (
        <Spinner size={24} label={label ?? t('mob.space.loading')} />
      )}
      {!offline && percent !== undefined && (
        <Muted>{t('mob.space.loadingPercent', { percent })}</Muted>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
});
