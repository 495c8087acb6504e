/** What a body shows until its space is `ready`: a spinner, or a retry when there is no connection. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { Spinner } from '#/ui/controls/Spinner';
import { LoadFailed } from '#/ui/feedback/LoadFailed';

interface SpaceLoadingProps {
  space: Pick<SpaceHandle, 'offline' | 'retry'>;
  /** Names the spinner for screen readers. */
  label?: string;
}

export function SpaceLoading({ space, label }: SpaceLoadingProps) {
  const t = useT();
  return (
    <View style={styles.centred}>
      {space.offline ? (
        <LoadFailed onRetry={space.retry} />
      ) : (
        <Spinner size={24} label={label ?? t('mob.space.loading')} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
