/** Pull-to-refresh for a list: pass the result as its `refreshControl`. */
import { RefreshControl } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { useAction } from './useAction';

export function useRefreshControl(refresh: () => Promise<unknown>) {
  const { c } = useTheme();
  // The action's error isn't shown: after a failed refresh the list simply keeps its rows.
  const { busy, run } = useAction();
  return (
    <RefreshControl
      refreshing={busy}
      onRefresh={() => void run(() => refresh())}
      colors={[c.accent]}
      progressBackgroundColor={c.raised}
    />
  );
}
