/** Expo modules whose answers the app doesn't read. Journeys can still inspect their calls. */
import { standIn } from '../harness/standIn';

export const silentModules = standIn({
  install: () => ({
    expo: {
      ExpoHaptics: {},
      ExpoIntentLauncher: {},
      ExpoKeepAwake: {},
      ExpoScreenCapture: {},
      ExpoSplashScreen: {},
      ExpoWebBrowser: {},
    },
  }),
});
