/** A small sign that something is under way. */
import { ActivityIndicator } from 'react-native';
import { useTheme } from '#/ui/theme/theme';

export function Spinner({ size = 20, color }: { size?: number; color?: string }) {
  const { c } = useTheme();
  return <ActivityIndicator size={size} color={color ?? c.accent} />;
}
