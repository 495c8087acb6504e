/** expo-location. */
import { standIn } from '../harness/standIn';
import { expoRequest } from './permissionQuestion';

/**
 * Answers location calls from shared state: permission is requested through the host, and no last
 * position is known.
 */
export const location = standIn({
  /** The position arrives once `fix` has resolved. */
  state: () => ({ latitude: -6.2, longitude: 106.8, fix: Promise.resolve() }),
  install: (host, state) => ({
    expo: {
      ExpoLocation: {
        requestForegroundPermissionsAsync: expoRequest(host, () => 'granted'),
        hasServicesEnabledAsync: async () => true,
        getLastKnownPositionAsync: async () => null,
        async getCurrentPositionAsync() {
          // Coordinates are copied before the wait, so changing the state while `fix` is pending
          // does not affect this answer.
          const { fix, ...coords } = state;
          await fix;
          return { coords, timestamp: Date.now() };
        },
      },
    },
  }),
});
