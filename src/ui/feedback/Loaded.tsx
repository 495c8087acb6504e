/** Shows the value of a `useLoad`; until there is one, a spinner or the failure with a retry. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '#/ui/controls/Spinner';
import type { Load } from '#/ui/state/useLoad';
import { space } from '#/ui/theme/tokens';
import { LoadFailed } from './LoadFailed';

export interface LoadedProps<V> {
  load: Load<V>;
  children(value: V): ReactNode;
}

export function Loaded<V>({ load, children }: LoadedProps<V>) {
  if (load.value !== undefined) return children(load.value);
  if (load.failed) return <LoadFailed onRetry={load.reload} />;
  return <Loading />;
}

export function Loading() {
  return (
    <View style={styles.block}>
      <Spinner size={24} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: space.xxl },
});
