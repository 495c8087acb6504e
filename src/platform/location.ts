/** The phone's position. The package loads on first use. */
import type { DeviceLocation } from './location.types';
import { permissionRequest } from './permissionRequest';

/**
 * Later calls get the same module from the module cache, so the package loads only once.
 */
const load = () => import('expo-location');

export const deviceLocation: DeviceLocation = {
  async ask() {
    const { requestForegroundPermissionsAsync } = await load();
    return (await permissionRequest(requestForegroundPermissionsAsync)).granted;
  },
  servicesEnabled: async () => (await load()).hasServicesEnabledAsync(),
  // Gives null when the system has no position that meets both limits; it doesn't start a new
  // measurement.
  async lastKnown({ maxAgeMs, accuracyMetres }) {
    const limits = { maxAge: maxAgeMs, requiredAccuracy: accuracyMetres };
    return (await (await load()).getLastKnownPositionAsync(limits))?.coords ?? null;
  },
  async current() {
    const { Accuracy, getCurrentPositionAsync } = await load();
    // With the dialog off, the system doesn't offer to change its location settings.
    const options = { accuracy: Accuracy.High, mayShowUserSettingsDialog: false };
    return (await getCurrentPositionAsync(options)).coords;
  },
};
