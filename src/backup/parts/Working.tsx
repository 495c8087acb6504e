/** The progress line of a long job, and the hook that keeps the screen on meanwhile. */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { keepAwake } from '#/platform/keepAwake';
import { AppText } from '#/ui/controls/AppText';
import { Spinner } from '#/ui/controls/Spinner';
import { space } from '#/ui/theme/tokens';

export const Working = ({ label }: { label: string }) => (
  <View style={styles.row}>
    <Spinner />
    <AppText aria-live="polite" tone="fg-2" cap="none" style={styles.label}>
      {label}
    </AppText>
  </View>
);

let lastTag = 0;

/** The jobs run on timers, which stop when the screen goes off. */
export function useKeepAwake(active: boolean): void {
  const [tag] = useState(() => `history-job-${++lastTag}`);
  useEffect(() => (active ? keepAwake(tag) : undefined), [active, tag]);
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.md, paddingVertical: space.md },
  label: { flex: 1, fontVariant: ['tabular-nums'] },
});
