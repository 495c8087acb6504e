/** Expo modules whose answers the app doesn't read. Journeys can still inspect their calls. */
import { standIn } from '../harness/standIn';
import { otherApp } from './otherApp';

export const silentModules = standIn({
  install: (host) => ({
    expo: {
      ExpoHaptics: {},
      ExpoIntentLauncher: { startActivity: () => otherApp(host, () => {}) },
      ExpoKeepAwake: {},
      ExpoScreenCapture: {},
      ExpoSplashScreen: {},
      ExpoWebBrowser: {},
    },
  }),
});
