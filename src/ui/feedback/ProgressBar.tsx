/** A bar for progress or for a share of a whole. */

import { StyleSheet, View } from 'react-native';
import { clamp } from '#/base/clamp';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, radius } from '#/ui/theme/tokens';

export interface ProgressBarProps {
  /** From 0 to 1; anything else is clamped. */
  value: number;
  /** For screen readers. */
  label: string;
  tone?: ColorToken;
  height?: number;
}

export function ProgressBar({ value, label, tone = 'accent', height = 6 }: ProgressBarProps) {
  const { c } = useTheme();
  const percent = clamp(value || 0, 0, 1) * 100;
  return (
    <View
      accessible
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(percent)}
      style={[styles.round, { height, backgroundColor: c.control }]}
    >
      <View style={[styles.round, { height, width: `${percent}%`, backgroundColor: c[tone] }]} />
    </View>
  );
}

const styles = StyleSheet.create({ round: { borderRadius: radius.pill, overflow: 'hidden' } });
