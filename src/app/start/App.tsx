/** The app's frame: the providers around every screen, and the overlays above it. */
import { StatusBar } from 'react-native';
import { initialWindowMetrics, SafeAreaProvider } from 'react-native-safe-area-context';
import { ShellScreen } from '#/app/panes/ShellScreen';
import { DialogHost } from '#/ui/overlays/DialogHost';
import { useTheme } from '#/ui/theme/theme';
import { MaintenanceFrame } from './MaintenanceFrame';

export function App() {
  const { name } = useTheme();
  // `DialogHost` comes last and outside `MaintenanceFrame`, so dialogs lie above the screens and
  // don't depend on what that frame renders. The initial metrics give the first render its
  // safe-area insets without waiting for a measurement.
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
