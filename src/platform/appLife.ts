/** The app's life on the phone. */
import { reloadAppAsync } from 'expo';
import { BackgroundTaskResult, registerTaskAsync } from 'expo-background-task';
import * as SplashScreen from 'expo-splash-screen';
import { defineTask } from 'expo-task-manager';
import { type AppStateStatus, BackHandler, Linking, AppState as System } from 'react-native';
import type { AppLife, AppState } from './appLife.types';
import { sql } from './sql';

const ignore = () => {};
const CLOSING_MS = 2000;

/**
 * The process goes on, and so do connections that nobody closed: one left within a transaction
 * would keep the restarted app from writing.
 */
async function reload(reason: string) {
  const closed = sql.closeAll().catch(ignore);
  await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, CLOSING_MS))]);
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
  reload: (reason) => void reload(reason).catch(ignore),
  registerTask(name, run) {
    defineTask(name, async () => {
      await run();
      return BackgroundTaskResult.Success;
    });
    registerTaskAsync(name).catch(ignore);
  },
  splash: {
    hold: () => void SplashScreen.preventAutoHideAsync().catch(ignore),
    hide: () => void SplashScreen.hideAsync().catch(ignore),
  },
  onBack(handler) {
    const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
    return () => subscription.remove();
  },
};
