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
  label?: string;
}) {
  const t = useT();
  const { c } = useTheme();
  return (
    <ActivityIndicator
      aria-label={label ?? t('shared.ui.loading')}
      size={size}
      color={color ?? c.accent}
    />
  );
}
