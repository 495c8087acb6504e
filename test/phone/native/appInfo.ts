/** The Expo packages that describe the app and the device. */
import app from '../../../app.json';
import { standIn } from '../harness/standIn';

export const appInfo = standIn({
  // The config is cloned so that a test can change it without touching the imported JSON, which
  // other importers share.
  state: () => ({ languageTag: 'en-US', buildNumber: '1', config: structuredClone(app.expo) }),
  // The manifest and the version fields are read once, at installation. `languageTag` is read on
  // each `getLocales` call, so a change to it takes effect later too.
  install: (_host, state) => ({
    expo: {
      ExponentConstants: { manifest: JSON.stringify(state.config), executionEnvironment: 'bare' },
      ExpoApplication: {
        applicationId: state.config.android.package,
        applicationName: state.config.name,
        nativeApplicationVersion: state.config.version,
        nativeBuildVersion: state.buildNumber,
      },
      ExpoDevice: {
        isDevice: true,
        brand: 'Test',
        modelName: 'T1',
        modelId: null,
        deviceName: 'T1',
        productName: 't1',
        designName: 't1',
      },
      ExpoLocalization: { getLocales: () => [{ languageTag: state.languageTag }] },
    },
  }),
});
