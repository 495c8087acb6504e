/** Opens links and system settings on the phone. */
import Constants from 'expo-constants';
import { openBrowserAsync } from 'expo-web-browser';
import { Linking } from 'react-native';
import type { Links, SettingsScreen } from './links.types';

/**
 * The notification screen needs the package name. Without one in the config, the general settings
 * of the app open instead.
 */
async function openSettings(screen: SettingsScreen): Promise<void> {
  const app = Constants.expoConfig?.android?.package;
  if (screen === 'app' || !app) return Linking.openSettings();
  await Linking.sendIntent('android.settings.APP_NOTIFICATION_SETTINGS', [
    { key: 'android.provider.extra.APP_PACKAGE', value: app },
  ]);
}

export const links: Links = {
  // `void` drops the library's result, so callers learn only whether the call succeeded or was
  // rejected.
  open: async (url) => void (await Linking.openURL(url)),
  openPage: async (url) => void (await openBrowserAsync(url)),
  openSettings,
};
