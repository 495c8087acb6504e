/** The app's frame: what stands around and above every screen. */
import { StatusBar } from 'react-native';
import { initialWindowMetrics, SafeAreaProvider } from 'react-native-safe-area-context';
import { DialogHost } from '../ui/DialogHost';
import { useTheme } from '../ui/theme';
import { MaintenanceFrame } from './MaintenanceFrame';
import { ShellScreen } from './ShellScreen';

/**
 * The dialog host sits beside the maintenance frame, not inside it, so dialogs don't depend on
 * what the frame renders. The initial metrics give the safe area its insets from the first render.
 */
export function App() {
  const { name } = useTheme();
  return (
    <SafeAreaProvider initialMetrics={initialWindowMetrics}>
      <StatusBar barStyle={name === 'dark' ? 'light-content' : 'dark-content'} />
      <MaintenanceFrame>
        <ShellScreen />
      </MaintenanceFrame>
      <DialogHost />
    </SafeAreaProvider>
  );
}
