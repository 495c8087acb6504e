/** The app's lifecycle on the phone. */
import { reloadAppAsync } from 'expo';
import * as SplashScreen from 'expo-splash-screen';
import { type AppStateStatus, BackHandler, Linking, AppState as System } from 'react-native';
import type { AppLife, AppState } from './appLife.types';
import { sql } from './sql';

/** The splash screen calls reject only when it is gone already. */
const ignoreMissingSplash = () => {};
const CLOSING_MS = 2000;

/**
 * A reload keeps the native process and its SQL connections. They are closed first, because one
 * left inside a transaction would block every write of the restarted app.
 */
async function reload(reason: string) {
  const timeout = new Promise((resolve) => setTimeout(resolve, CLOSING_MS));
  await Promise.race([sql.closeAll(), timeout]);
  await reloadAppAsync(reason);
}

const stateOf = (status: AppStateStatus): AppState =>
  status === 'active' || status === 'inactive' ? status : 'background';

export const appLife: AppLife = {
  state: () => stateOf(System.currentState),
  onState(listener) {
    const subscription = System.addEventListener('change', (status) => listener(stateOf(status)));
    return () => subscription.remove();
  },
  onFocus(listener) {
    const focus = System.addEventListener('focus', () => listener(true));
    const blur = System.addEventListener('blur', () => listener(false));
    return () => {
      focus.remove();
      blur.remove();
    };
  },
  initialLink: () => Linking.getInitialURL(),
  onLink(listener) {
    const subscription = Linking.addEventListener('url', ({ url }) => listener(url));
    return () => subscription.remove();
  },
  reload: (reason) => void reload(reason).catch((error) => console.warn('Reload failed', error)),
  splash: {
    hold: () => void SplashScreen.preventAutoHideAsync().catch(ignoreMissingSplash),
    hide: () => void SplashScreen.hideAsync().catch(ignoreMissingSplash),
  },
  onBack(handler) {
    const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
    return () => subscription.remove();
  },
};
