/** expo-location. */
import { expoPermission, standIn } from '../harness/standIn';

export const location = standIn({
  state: () => ({ latitude: -6.2, longitude: 106.8 }),
  install: (_host, state) => ({
    expo: {
      ExpoLocation: {
        requestForegroundPermissionsAsync: async () => expoPermission('granted'),
        hasServicesEnabledAsync: async () => true,
        getLastKnownPositionAsync: async () => null,
        getCurrentPositionAsync: async () => ({ coords: state, timestamp: Date.now() }),
      },
    },
  }),
});
