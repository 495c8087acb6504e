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
  useLocale();
  const counted = n !== undefined && max !== undefined && n >= max * NEAR_LIMIT;
  return (
    <View style={[styles.row, { marginTop: top }]}>
      <AppText size="small" weight="500" tone="fg-2" style={styles.label}>
        {children}
      </AppText>
      {counted && (
        <AppText
          size="meta"
          cap="chrome"
          tone={n >= max ? 'danger' : 'fg-3'}
          style={styles.counter}
        >
          {`${formatNumber(n)}/${formatNumber(max)}`}
        </AppText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'baseline', gap: space.md, marginBottom: space.xs },
  label: { flex: 1 },
  counter: { fontVariant: ['tabular-nums'] },
});
