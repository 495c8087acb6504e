/** Information about the phone, and the build's settings from the app config. */
import Constants from 'expo-constants';
import * as ExpoDevice from 'expo-device';
import { getLocales } from 'expo-localization';
import type { Device } from './device.types';

const config = Constants.expoConfig;
/**
 * A setting that is missing or not a string reads as empty, so callers need only one check.
 */
const setting = (name: string) => {
  const value: unknown = config?.extra?.[name];
  return typeof value === 'string' ? value : '';
};

/**
 * The plain fields are read once, when the module loads.
 */
export const device: Device = {
  name: ExpoDevice.deviceName,
  brand: ExpoDevice.brand,
  modelName: ExpoDevice.modelName,
  modelId: (ExpoDevice.modelId as string | null) ?? ExpoDevice.productName,
  designName: ExpoDevice.designName,
  isPhysical: ExpoDevice.isDevice,
  apiLevel: ExpoDevice.platformApiLevel,
  // A function, so that each call sees the languages as they are then, even if the user has
  // changed them meanwhile.
  locales: () => getLocales().map(({ languageTag }) => languageTag),
  appVersion: config?.version ?? '',
  build: {
    apiUrl: setting('apiUrl'),
    serverName: setting('serverName'),
    downloadUrl: setting('downloadUrl'),
  },
};
