/** The label above a form field, with a counter once the text comes near its limit. */

import { StyleSheet, View } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useLocale } from '#/i18n/locale';
import { AppText } from '#/ui/controls/AppText';
import { space } from '#/ui/theme/tokens';

const NEAR_LIMIT = 0.8;

export interface FieldLabelProps {
  children: string;
  n?: number;
  max?: number;
  /** Space above. */
  top?: number;
}

export function FieldLabel({ children, n, max, top = space.md }: FieldLabelProps) {
  return (
    <View style={[styles.row, { marginTop: top }]}>
      <AppText size="small" weight="500" tone="fg-2" style={styles.label}>
        {children}
      </AppText>
      {n !== undefined && max !== undefined && <LengthCounter n={n} max={max} />}
    </View>
  );
}

/** Renders nothing until the length is near its limit. */
export function LengthCounter({ n, max }: { n: number; max: number }) {
  useLocale();
  if (n < max * NEAR_LIMIT) return null;
  return (
    <AppText size="meta" cap="chrome" tone={n >= max ? 'danger' : 'fg-3'} style={styles.counter}>
      {`${formatNumber(n)}/${formatNumber(max)}`}
    </AppText>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'baseline', gap: space.md, marginBottom: space.xs },
  label: { flex: 1 },
  counter: { fontVariant: ['tabular-nums'] },
});
