/** A small activity indicator. */

import { ActivityIndicator } from 'react-native';
import { useT } from '#/i18n/t';
import { useTheme } from '#/ui/theme/theme';

export function Spinner({
  size = 20,
  color,
  label,
}: {
  size?: number;
  color?: string;
  /**
   * Replaces the translated loading text. Only a missing label falls back to it; an empty string
   * is passed on as it is.
   */
  label?: string;
}) {
  const t = useT();
  const { c } = useTheme();
  return (
    <ActivityIndicator
      // The phone's indicator ignores `aria-label`.
      accessibilityLabel={label ?? t('shared.ui.loading')}
      size={size}
      color={color ?? c.accent}
    />
  );
}
